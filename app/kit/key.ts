/** A text that nothing else has. Works on pages without encryption too, where browsers keep their own maker back. */
export const newKey = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('')
