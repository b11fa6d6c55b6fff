/**
 * Lets style sheets give lengths in `rpx`, the layout's unit: 750 of them are the width of the screen. Letters grow with
 * it as far as the widest phone: on a tablet they stay as large as those beside them.
 */
const unit = /(-?\d*\.?\d+)rpx\b/g
const WIDEST_PHONE = 450

export const rpxUnit = {
  postcssPlugin: 'rpx-unit',
  Declaration(declaration: { prop: string; value: string }) {
    if (!declaration.value.includes('rpx')) return
    const isText = declaration.prop === 'font-size'
    declaration.value = declaration.value.replace(unit, (_, length) =>
      isText ? `min(${length} * var(--rpx), ${(length * WIDEST_PHONE) / 750}px)` : `calc(${length} * var(--rpx))`,
    )
  },
}
