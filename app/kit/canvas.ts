export type Pen = CanvasRenderingContext2D

/** Loads a picture to draw on a canvas. Fails if it comes from another server that does not allow this. */
export async function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address })
  await picture.decode()
  return picture
}

export function newCanvas(width: number, height: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  return { canvas, pen: canvas.getContext('2d')! }
}
