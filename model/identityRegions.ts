import { formerCounties } from './formerCounties.ts'
import { regions } from './regions.ts'

/** A province in `T_native`, which each start of the server writes anew. Forms check identity numbers by it. */
interface IdentityRegion {
  _id: string
  provinceName: string
  city: { cityName: string; county: { countyName: string; countyCode: string }[] }[]
}

/** Cities without counties, and the codes for residents from Hong Kong, Macao and Taiwan. */
const whole = ['441900', '442000', '460300', '460400', '620200', '810000', '820000', '830000']

/** People keep their number for life: it may begin with a county that has been renamed or merged since. */
export function identityRegions(): IdentityRegion[] {
  const others = [...whole, ...formerCounties()]
  return regions.map(({ text, value, children = [] }) => ({
    _id: value,
    provinceName: text,
    city: [
      ...children.map((city) => ({ cityName: city.text, county: city.children?.map(county) ?? [] })),
      { cityName: '', county: others.filter((code) => provinceOf(code) === value).map(nameless) },
    ],
  }))
}

const county = (region: { text: string; value: string }) => ({ countyName: region.text, countyCode: region.value })
const nameless = (countyCode: string) => ({ countyName: '', countyCode })
const provinceOf = (code: string) => (code === '830000' ? '710000' : code.slice(0, 2) + '0000')
