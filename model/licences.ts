/** Where the built app has the licences of the packages in it. */
export const LICENCES = '/licences.html'
