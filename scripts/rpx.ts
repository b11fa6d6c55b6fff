/**
 * Lets style sheets give lengths in `rpx`, the layout's unit: 750 of them are the width of the screen. Letters follow it
 * among phones only: on a tablet they stay as large as those beside them, and a user who enlarges the page, which makes
 * it narrow, gets larger ones.
 */
const unit = /(-?\d*\.?\d+)rpx\b/g
const NARROWEST_PHONE = 320
const WIDEST_PHONE = 450

const onPhone = (length: string, width: number) => `${(Number(length) * width) / 750}px`

/** Of text; every other length is as it is. */
const written: Record<string, (length: string) => string> = {
  'font-size': (length) =>
    `clamp(${onPhone(length, NARROWEST_PHONE)}, ${length} * var(--rpx), ${onPhone(length, WIDEST_PHONE)})`,
  'line-height': (length) => `max(${onPhone(length, NARROWEST_PHONE)}, ${length} * var(--rpx))`,
}

export const rpxUnit = {
  postcssPlugin: 'rpx-unit',
  Declaration(declaration: { prop: string; value: string }) {
    if (!declaration.value.includes('rpx')) return
    const write = written[declaration.prop] ?? ((length) => `calc(${length} * var(--rpx))`)
    declaration.value = declaration.value.replace(unit, (_, length) => write(length))
  },
}
