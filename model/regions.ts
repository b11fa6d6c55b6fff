import { useCascaderAreaData } from '@vant/area-data'

export interface Region {
  text: string
  /** Six digits, as identity numbers begin with them. */
  value: string
  children?: Region[]
}

/** Provinces with their cities, and these with their districts. Heavy: pages import it at the moment they need it. */
export const regions: Region[] = useCascaderAreaData()
