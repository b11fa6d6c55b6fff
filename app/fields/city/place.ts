/** Places as records hold them: the names of province, city and district, one after the other. */
import type { Region } from '#model/regions.ts'

/** What stands between province and district where there is no city says nothing. */
const FILLERS = [/^(.{2}市)\1/, /^(重庆市)县(?=.)/, /^(.+省)省直辖县/, /^(.+自治区)自治区直辖县级行政区划/]

export const shownPlace = (value: unknown): string =>
  FILLERS.reduce((text, filler) => text.replace(filler, '$1'), String(value || ''))

/** The codes of the regions that a text names, as far as it names them; also without repeated and empty names. */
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
