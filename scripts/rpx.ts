/** Lets style sheets give lengths in `rpx`, the layout's unit: 750 of them are the width of the screen. */
const unit = /(-?\d*\.?\d+)rpx\b/g

export const rpxUnit = {
  postcssPlugin: 'rpx-unit',
  Declaration(declaration: { value: string }) {
    if (declaration.value.includes('rpx')) {
      declaration.value = declaration.value.replace(unit, (_, length) => `calc(${length} * var(--rpx))`)
    }
  },
}
