/** How bright a colour of six hexadecimal digits is to the eye, from 0 to 1. */
function brightness(colour: string) {
  const parts = [1, 3, 5].map((at) => (parseInt(colour.slice(at, at + 2), 16) / 255) ** 2.2)
  return 0.2126 * parts[0]! + 0.7152 * parts[1]! + 0.0722 * parts[2]!
}

/** Black or white, whichever can be read on the colour, also outdoors. */
export const inkOn = (ground: string) => (brightness(ground) > 0.18 ? '#000000' : '#ffffff')
