/** Finds a typed word anywhere in a field, in capital letters or not; its signs stand for themselves. */
export const like = (word: string) => ({ $regex: word.replace(/[\^$()*+?.\\|[\]{}]/g, '\\$&'), $options: '$i' })
