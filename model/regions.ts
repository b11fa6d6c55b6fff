import { useCascaderAreaData } from '@vant/area-data'

export interface Region {
  text: string
  /** The official number of the place, with six digits. Identity numbers begin with such a number. */
  value: string
  children?: Region[]
}

/** All provinces, cities and districts. The list is large, so pages import it only when they need it. */
export const regions: Region[] = useCascaderAreaData()
