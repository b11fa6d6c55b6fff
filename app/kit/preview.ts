import { showImagePreview } from 'vant'
import 'vant/es/image-preview/style'

/** Shows pictures one by one over the whole screen, until the user closes them or goes back. */
export const preview = (addresses: string[], startPosition = 0) => {
  showImagePreview({ images: addresses, startPosition, closeable: true, closeOnPopstate: true })
}
