import { formerCounties } from './formerCounties.ts'
import { regions } from './regions.ts'

/** A province in the table `T_native`, which the check `isCardID` reads. Each start of the server writes it anew. */
interface IdentityRegion {
  _id: string
  provinceName: string
  city: { cityName: string; county: { countyName: string; countyCode: string }[] }[]
}

/** Residents from Hong Kong, Macao and Taiwan. */
const fromOutside = ['810000', '820000', '830000']

/**
 * People keep their number for life: it may begin with a county that has been renamed or merged since, or with the code
 * of a city that had no districts at that time.
 */
export function identityRegions(): IdentityRegion[] {
  const others = [...fromOutside, ...formerCounties()]
  return regions.map(({ text, value, children = [] }) => ({
    _id: value,
    provinceName: text,
    city: [
      ...children.map((city) => ({ cityName: city.text, county: [city, ...(city.children ?? [])].map(county) })),
      { cityName: '', county: others.filter((code) => provinceOf(code) === value).map(nameless) },
    ],
  }))
}

const county = (region: { text: string; value: string }) => ({ countyName: region.text, countyCode: region.value })
const nameless = (countyCode: string) => ({ countyName: '', countyCode })
/** The numbers of residents from Taiwan begin with 830000, but the province itself has the code 710000. */
const provinceOf = (code: string) => (code === '830000' ? '710000' : code.slice(0, 2) + '0000')
