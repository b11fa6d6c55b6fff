/** Pages of the page list that are not there yet, or say that they are not; each leaves the list when it comes. */
export const pagesToCome = [
  'pages/tabbar/tabbar-5/vesko/vesko',
  'pages/tabbar/tabbar-5/update/update',
  'pages/allocation/List',
  'pages/allocation/Edit',
  'pages/helphInfo/helphInfo',
]
