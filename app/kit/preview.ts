import { showImagePreview } from 'vant'
import 'vant/es/image-preview/style'

/** Shows pictures in full size, with their number. */
export const preview = (addresses: string[], startPosition = 0) => {
  showImagePreview({ images: addresses, startPosition, closeable: true, closeOnPopstate: true })
}
