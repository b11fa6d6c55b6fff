/** The page with the licences of the packages in the built app. The user agreement links it. */
export const LICENCES = '/licences.html'
