/** Records hold places as the names of province, city and district, without blanks between them. */
import type { Region } from '#model/regions.ts'

/** Where there is no city between province and district, records hold a filler there, which users need not read. */
const FILLERS = [/^(.{2}市)\1/, /^(重庆市)县(?=.)/, /^(.+省)省直辖县/, /^(.+自治区)自治区直辖县级行政区划/]

export const shownPlace = (value: unknown): string =>
  FILLERS.reduce((text, filler) => text.replace(filler, '$1'), String(value || ''))

/** The codes of province, city and district, at which the picker opens. In the text some may be missing or doubled. */
export function codesOf(text: string, regions: Region[]): string[] {
  const place = shownPlace(text)
  const province = regions.find((region) => place.startsWith(region.text))
  if (!province) return []
  const rest = place.slice(province.text.length)
  for (const city of province.children ?? []) {
    const inCity = rest.startsWith(city.text) ? rest.slice(city.text.length) : undefined
    const district = city.children?.find((one) => one.text === (inCity ?? rest))
    if (district) return [province.value, city.value, district.value]
    if (inCity !== undefined) return [province.value, city.value]
  }
  return [province.value]
}
