import { useCascaderAreaData } from '@vant/area-data'

export interface Region {
  text: string
  /** Six digits, as identity numbers begin with them. */
  value: string
  children?: Region[]
}

/** All provinces, cities and districts. The list is large, so pages import it only when they need it. */
export const regions: Region[] = useCascaderAreaData()
