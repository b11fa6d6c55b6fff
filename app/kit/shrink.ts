/** A picture is made smaller before it is sent in a chat, and gets a type that every phone can show. */

/** The longest side, in pixels: the small print of a photographed receipt stays readable. */
const LONGEST_SIDE = 2048
const SMALL_FILE = 500_000
const QUALITY = 0.82

const extensions: Record<string, string> = { 'image/jpeg': 'jpg', 'image/png': 'png', 'image/gif': 'gif' }

let lastPicture: Promise<unknown> = Promise.resolve()

/** Shrinks one picture after the other: several at once freeze a phone. A gif or unreadable file stays as it is. */
export function shrink(file: File): Promise<File> {
  const smaller = lastPicture.then(() => shrinkOne(file)).catch(() => file)
  lastPicture = smaller
  return smaller
}

async function shrinkOne(file: File): Promise<File> {
  if (file.type === 'image/gif') return withFittingName(file, file.name)
  const picture = await read(file)
  if (!picture) return file
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height))
  const keepsType = file.type in extensions
  if (keepsType && scale === 1 && file.size <= SMALL_FILE) return withFittingName(file, file.name)
  const canvas = drawOnCanvas(picture, picture.width * scale, picture.height * scale)
  const type = keepsType ? file.type : isSeeThrough(picture) ? 'image/png' : 'image/jpeg'
  picture.close()
  const smaller = await fileOf(canvas, type, file.name)
  return keepsType && smaller.size >= file.size ? withFittingName(file, file.name) : smaller
}

/** Undefined if the browser cannot read the picture, and for every picture on iOS before 15. */
const read = async (file: File) =>
  typeof createImageBitmap === 'function' ? createImageBitmap(file).catch(() => undefined) : undefined

function drawOnCanvas(picture: ImageBitmap, width: number, height: number): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), {
    width: Math.round(width),
    height: Math.round(height),
  })
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** A small copy is enough to find transparent parts. Each pixel has four numbers: the last one is its opacity. */
const SAMPLE_SIDE = 64

const isSeeThrough = (picture: ImageBitmap) =>
  drawOnCanvas(picture, SAMPLE_SIDE, SAMPLE_SIDE)
    .getContext('2d')!
    .getImageData(0, 0, SAMPLE_SIDE, SAMPLE_SIDE)
    .data.some((value, at) => at % 4 === 3 && value < 255)

export const fileOf = (canvas: HTMLCanvasElement, type: string, name: string) =>
  new Promise<File>((resolve, reject) =>
    canvas.toBlob(
      (blob) => (blob ? resolve(withFittingName(blob, name)) : reject(new Error('the picture could not be written'))),
      type,
      QUALITY,
    ),
  )

/** Some programs open no file called "photo.Jpg": they know only "jpg" and "JPG". */
function withFittingName(picture: Blob, name: string): File {
  const extension = `.${extensions[picture.type]}`
  const isRight = [extension, extension.toUpperCase()].some((ending) => name.endsWith(ending))
  return new File([picture], isRight ? name : name.replace(/\.[^.]*$/, '') + extension, { type: picture.type })
}
