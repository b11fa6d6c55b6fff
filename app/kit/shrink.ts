/** Pictures made small enough for the road. */

/** The longest side, in pixels: the small print of a photographed receipt stays readable. */
const LONGEST = 2048
/** What is small already travels as it is. */
const SMALL = 500_000
const QUALITY = 0.82

/** Types that every browser shows, and keeps see-through. */
const keptTypes = ['image/png', 'image/webp']

/** A picture that cannot be read here, or that moves, stays as it is. */
export async function shrink(file: File): Promise<File> {
  if (file.type === 'image/gif') return file
  const picture = await createImageBitmap(file).catch(() => undefined)
  if (!picture) return file
  const scale = Math.min(1, LONGEST / Math.max(picture.width, picture.height))
  const isShown = ['image/jpeg', ...keptTypes].includes(file.type)
  if (isShown && scale === 1 && file.size <= SMALL) return file
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.width * scale)
  canvas.height = Math.round(picture.height * scale)
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const made = await pictureOf(canvas, keptTypes.includes(file.type) ? file.type : 'image/jpeg', file.name)
  return isShown && made.size >= file.size ? file : made
}

const extensions: Record<string, string> = { 'image/jpeg': 'jpg', 'image/png': 'png', 'image/webp': 'webp' }

/** The canvas as a file; its name ends as its type says. */
export const pictureOf = (canvas: HTMLCanvasElement, type: string, name: string) =>
  new Promise<File>((resolve, reject) =>
    canvas.toBlob(
      (blob) => {
        if (!blob) return reject(new Error('the picture could not be written'))
        resolve(new File([blob], withExtension(name, extensions[blob.type]!), { type: blob.type }))
      },
      type,
      QUALITY,
    ),
  )

const withExtension = (name: string, extension: string) => {
  const kept = extension === 'jpg' && /\.jpe?g$/i.test(name)
  return kept || name.toLowerCase().endsWith(`.${extension}`) ? name : `${name.replace(/\.[^.]*$/, '')}.${extension}`
}
