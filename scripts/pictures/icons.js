/*
 * Draws the listed icons as SVG text, keyed by picture file name.
 */
import { drawIcon } from './draw.js'
import { icons } from './list.js'

export const drawIcons = () =>
  Object.fromEntries(
    icons.flatMap(({ look, files }) => Object.entries(files).map(([file, name]) => [file, drawIcon(name, look)])),
  )
