/** Draws the poster of a share link, in the size of its background picture. */
import { encode } from 'uqr'
import { picture } from '#app/common/picture.ts'
import { loadPicture, newCanvas } from '#app/kit/canvas.ts'
import type { Pen } from '#app/kit/canvas.ts'
import { fileOf } from '#app/kit/shrink.ts'

type PosterTexts = Record<string, string>

const FONT = 'system-ui, "PingFang SC", "Microsoft YaHei", sans-serif'
const QUIET_ZONE = 2

export async function drawPoster(placard: PosterTexts): Promise<File> {
  const [ground, head] = await Promise.all([
    loadPicture(picture(placard.backgroundImage)),
    // the user may have no picture, or a deleted one
    placard.headImage ? loadPicture(picture(placard.headImage)).catch(() => undefined) : undefined,
  ])
  const { naturalWidth: width, naturalHeight: height } = ground
  // letters, portrait and QR code grow with the picture's width, but on a wide picture they must also fit its height
  const unit = Math.min(width, height * 0.75)
  const size: Size = { width, height, unit }
  const { canvas, pen } = newCanvas(width, height)
  pen.drawImage(ground, 0, 0)
  pen.fillStyle = 'rgb(0 0 0 / 30%)'
  pen.fillRect(0, height * 0.8, width, height * 0.2)
  if (head) drawHead(pen, head, { x: width * 0.4, y: height - unit * 0.45, size: unit * 0.2 })
  drawWords(pen, placard, size)
  const [x, y] = [width * 0.05, height - unit * 0.3].map(Math.round) as [number, number]
  drawCode(pen, placard.codeUrl!, { x, y, size: unit * 0.25 })
  return fileOf(canvas, 'image/jpeg', 'poster.jpg')
}

interface Size {
  width: number
  height: number
  unit: number
}

interface Square {
  x: number
  y: number
  size: number
}

function drawHead(pen: Pen, head: HTMLImageElement, { x, y, size }: Square) {
  pen.save()
  pen.globalAlpha = 0.6
  pen.beginPath()
  pen.arc(x + size / 2, y + size / 2, size / 2, 0, 2 * Math.PI)
  pen.clip()
  const width = (head.naturalWidth / head.naturalHeight) * size
  pen.drawImage(head, x + (size - width) / 2, y, width, size)
  pen.restore()
}

function drawWords(pen: Pen, placard: PosterTexts, { width, height, unit }: Size) {
  const { headerText, partText, nickName, userName, groupName } = placard as Record<string, string>
  const [size, step] = [unit * 0.05, height * 0.04]
  // the letters grow with the picture: on a large photo, 25 pixels would be too small to read
  const headerSize = Math.max(25, (25 / 720) * unit)
  const [top, gap] = [height * 0.1, headerSize * 0.6]
  Object.assign(pen, { fillStyle: 'white', textBaseline: 'top', font: `italic ${headerSize}px ${FONT}` })
  pen.fillText(cutTo(pen, headerText!, width * 0.6), width * 0.05, top)
  pen.font = `italic ${size}px ${FONT}`
  linesWithin(pen, partText!, width * 0.8).forEach((line, at) => {
    pen.fillText(line, width * 0.1, top + size + gap + at * size * 1.4)
  })

  Object.assign(pen, { fillStyle: 'rgb(255 255 255 / 90%)', textBaseline: 'middle', textAlign: 'center' })
  const anchor = width - pen.measureText(nickName!).width - size
  const sign = { from: width * 0.05 + unit * 0.29, to: width - size / 2 }
  writeCentred(pen, nickName!, { ...sign, anchor, y: height - 3 * step })
  pen.font = `bold ${size}px ${FONT}`
  writeCentred(pen, userName!, { ...sign, anchor, y: height - 2 * step })
  pen.font = `${size}px ${FONT}`
  writeCentred(pen, groupName!, {
    ...sign,
    anchor: width - pen.measureText(groupName!).width / 2 - size,
    y: height - step,
  })
}

interface Place {
  anchor: number
  y: number
  /** The text stays between the QR code at its left and the picture's right edge. */
  from: number
  to: number
}

function writeCentred(pen: Pen, text: string, { anchor, y, from, to }: Place) {
  const half = Math.min(pen.measureText(text).width, to - from) / 2
  pen.fillText(text, Math.min(Math.max(anchor, from + half), to - half), y, half * 2)
}

function cutTo(pen: Pen, text: string, width: number) {
  const [line = ''] = linesWithin(pen, text, width)
  return line.length < text.length ? `${line.slice(0, -1)}…` : line
}

/** A line does not end inside a number or a word, and does not begin with “。” or another closing sign. */
const UNBROKEN = /(?:[\w.-]+|.)[，。！？、；：）》”,!?;:)%]*/gsu

function linesWithin(pen: Pen, text: string, width: number): string[] {
  const lines = ['']
  const fits = (line: string) => pen.measureText(line).width <= width
  for (const piece of (text.match(UNBROKEN) ?? []).flatMap((one) => (fits(one) ? one : [...one]))) {
    if (fits(lines.at(-1) + piece)) lines[lines.length - 1] += piece
    else lines.push(piece)
  }
  return lines
}

function drawCode(pen: Pen, text: string, { x, y, size }: Square) {
  const { data, size: count } = encode(text, { border: QUIET_ZONE })
  pen.fillStyle = 'white'
  pen.fillRect(x, y, size, size)
  pen.fillStyle = 'black'
  // whole pixels, or the background would show between the squares
  const edge = (at: number) => Math.round((at * size) / count)
  data.forEach((row, down) =>
    row.forEach((isDark, right) => {
      if (isDark)
        pen.fillRect(x + edge(right), y + edge(down), edge(right + 1) - edge(right), edge(down + 1) - edge(down))
    }),
  )
}
