/** Lets style sheets give lengths in `rpx`. 750 rpx are as wide as the screen. On a PC they are as wide as a phone. */
const unit = /(-?\d*\.?\d+)rpx\b/g
const NARROWEST_PHONE = 320
const WIDEST_PHONE = 450

const onPhone = (length: string, width: number) => `${(Number(length) * width) / 750}px`

/** Text does not grow on tablets. When a user zooms in, the page counts as narrower, but its text does not shrink. */
const ofText: Record<string, (length: string) => string> = {
  'font-size': (length) =>
    `clamp(${onPhone(length, NARROWEST_PHONE)}, ${length} * var(--rpx), ${onPhone(length, WIDEST_PHONE)})`,
  'line-height': (length) => `max(${onPhone(length, NARROWEST_PHONE)}, ${length} * var(--rpx))`,
}

export const rpxUnit = {
  postcssPlugin: 'rpx-unit',
  Declaration(declaration: { prop: string; value: string }) {
    if (!declaration.value.includes('rpx')) return
    const write = ofText[declaration.prop] ?? ((length) => `calc(${length} * var(--rpx))`)
    declaration.value = declaration.value.replace(unit, (_, length) => write(length))
  },
}
