import { showImagePreview } from 'vant'
import 'vant/es/image-preview/style'

export const preview = (addresses: string[], startPosition = 0) => {
  showImagePreview({ images: addresses, startPosition, closeable: true, closeOnPopstate: true })
}
