/** A unique key, for a new record for example. The `randomUUID` of browsers works only on pages loaded by https. */
export const newKey = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('')
