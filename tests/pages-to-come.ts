/** Pages of the page list that are not there yet, or say that they are not; each leaves the list when it comes. */
export const pagesToCome = [
  'pages/tabbar/tabbar-5/gear',
  'pages/tabbar/tabbar-5/register/register',
  'pages/tabbar/tabbar-5/forget/forget',
  'pages/tabbar/tabbar-5/retrieve/retrieve',
  'pages/tabbar/tabbar-5/destruction/destruction',
  'pages/tabbar/tabbar-5/vesko/vesko',
  'pages/tabbar/tabbar-5/update/update',
  'pages/tabbar/tabbar-5/myvip/myvip',
  'pages/tabbar/tabbar-5/privacy/privacy',
  'pages/tabbar/tabbar-5/privacy/protocolText',
  'pages/tabbar/tabbar-5/privacy/policyText',
  'pages/tabbar/tabbar-5/privacy/protocol',
  'pages/tabbar/tabbar-5/privacy/policy',
  'pages/allocation/List',
  'pages/allocation/Edit',
  'pages/helphInfo/helphInfo',
]
