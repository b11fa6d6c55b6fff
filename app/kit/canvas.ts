/** For pictures that the app draws itself, such as the poster by which users share records. */
export type Pen = CanvasRenderingContext2D

/** Fails if the picture comes from another server that does not allow it to be drawn. */
export async function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address })
  await picture.decode()
  return picture
}

export function newCanvas(width: number, height: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  return { canvas, pen: canvas.getContext('2d')! }
}
