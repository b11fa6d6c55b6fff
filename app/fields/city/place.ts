/** Records hold a place as one text, such as 福建省泉州市. */
import type { Region } from '#model/regions.ts'

/** If a district belongs to no city, records have a filler in place of the city: 北京市北京市东城区. Users read 北京市东城区. */
const FILLERS = [/^(.{2}市)\1/, /^(重庆市)县(?=.)/, /^(.+省)省直辖县/, /^(.+自治区)自治区直辖县级行政区划/]

export const shownPlace = (value: unknown): string =>
  FILLERS.reduce((text, filler) => text.replace(filler, '$1'), String(value || ''))

/** The regions at which the wheels of the place picker begin. Old texts may lack the city, or name it twice. */
export function codesOf(text: string, regions: Region[]): string[] {
  const place = shownPlace(text)
  const province = regions.find((region) => place.startsWith(region.text))
  if (!province) return []
  const afterProvince = place.slice(province.text.length)
  for (const city of province.children ?? []) {
    const afterCity = afterProvince.startsWith(city.text) ? afterProvince.slice(city.text.length) : undefined
    const district = city.children?.find((one) => one.text === (afterCity ?? afterProvince))
    if (district) return [province.value, city.value, district.value]
    if (afterCity !== undefined) return [province.value, city.value]
  }
  return [province.value]
}
