/** Turns a company's sums into the tiles and charts of the home tab. */
import { difference, product, quotient, round, sum, toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { ChartDescriptor } from '#app/components/dataChart/chart.ts'

export interface ReportTile {
  title: string
  bgColor: string
  tbname?: string
  noCol?: string // if set, the tile shows only what is still unpaid
  url?: string
}

/** Tables that the user may not see are missing here. Those without records have an empty list. */
export interface Figures {
  months: string[]
  /** The sum of each month, by the tile's title. */
  sums: Record<string, number[]>
  /** The sales value of each worker's goods, month by month. */
  output?: { name: string; data: number[] }[]
  customers?: { name: string; data: number }[]
}

/** Not `sum(...values)`: a call takes a limited number of arguments. */
const total = (values: unknown[]) => values.reduce<number>((before, value) => sum(before, value), 0)

const [INCOME, EXPENSES] = ['收入', '开支']
const BEST_SHOWN = 5

export const byMonth = (rows: Doc[], months: string[]) =>
  rows.length ? months.map((month) => Number(rows.find(({ _id }) => _id === month)?.amount ?? 0)) : []

/** If several workers made the goods of a line, each gets his part of the line's sales value. */
export function withSalesValue({ detail, quote2: deliveryLines, ...work }: Doc): Doc {
  const soldLines = new Map<unknown, Doc>(deliveryLines.map((line: Doc) => [line._id, line]))
  const parts = detail.map(({ productId, quantity }: Doc) => {
    const { amount, quantity: all } = soldLines.get(productId) ?? {}
    // a line of goods taken back has a quantity below zero
    const sign = Math.sign(toNumber(all))
    const isPart = toNumber(quantity) * sign < toNumber(all) * sign
    return isPart ? quotient(product(amount, quantity, 8), all, 4) : amount
  })
  return { ...work, amount1: total(parts) }
}

export function outputByStaff(work: Doc[], months: string[]) {
  const names = [...new Set(work.map(({ staffName }) => staffName).filter(Boolean))]
  return names.map((name) => {
    const ownWork = work.filter(({ staffName }) => staffName === name)
    const data = months.map((month) =>
      total(ownWork.filter((one) => one.register_date === month).map((one) => one.amount1)),
    )
    return { name, data }
  })
}

export function bestCustomers(rows: Doc[]) {
  const salesToOthers = total(rows.slice(BEST_SHOWN).map(({ amount }) => amount))
  return [
    ...rows.slice(0, BEST_SHOWN).map(({ _id, amount }) => ({ name: String(_id ?? ''), data: Number(amount) })),
    ...(salesToOthers ? [{ name: '其它', data: salesToOthers }] : []),
  ]
}

function unitFor(values: number[]) {
  const most = Math.max(0, ...values)
  const [unit, size] = most >= 1e8 ? ['亿', 1e8] : most >= 1e5 ? ['万', 1e4] : ['元', 1]
  return { unit: unit as string, scaled: (value: number) => (size === 1 ? value : quotient(value, size, 1)) }
}

const whole = (values: number[]) => values.map((value) => round(value, 0))

const unitOfSums = ({ sums }: Figures) => unitFor(Object.values(sums).flatMap(whole))

/** The unit of the tiles, such as "万元". It stands above them. */
export function largeUnit(figures: Figures) {
  const { unit } = unitOfSums(figures)
  return unit === '元' ? '' : `${unit}元`
}

export function tilesOf(tiles: ReportTile[], figures: Figures) {
  const { sums } = figures
  const { unit, scaled } = unitOfSums(figures)
  const sumOf = (title: string) => round(total(sums[title] ?? []), 0)
  return tiles.flatMap((tile) => {
    if (tile.tbname) return sums[tile.title] ? [{ ...tile, val: String(scaled(sumOf(tile.title))) }] : []
    if (!sums[INCOME] || !sums[EXPENSES]) return []
    return [{ ...tile, val: scaled(difference(sumOf(INCOME), sumOf(EXPENSES))) + unit }]
  })
}

export function chartsOf(tiles: ReportTile[], figures: Figures, company: string): ChartDescriptor[] {
  const { months: categories, sums, output, customers } = figures
  const charts: ChartDescriptor[] = []
  if (Object.keys(sums).length) {
    const { unit, scaled } = unitOfSums(figures)
    const series = tiles
      .filter(({ title }) => sums[title]?.length)
      .map(({ title: name, bgColor: color }) => ({ name, color, data: whole(sums[name]!).map(scaled) }))
    const group = series.length ? company : `${company} 演示数据`
    const opts = { enableScroll: false, unit, categories, series }
    charts.push({ id: 'c0', chartType: 'line', extraType: 'default', group, title: '收支趋势', opts })
  }
  if (output) {
    const { unit, scaled } = unitFor(output.flatMap(({ data }) => whole(data)))
    const series = output.map(({ name, data }) => ({ name, data: whole(data).map(scaled) }))
    const opts = { enableScroll: false, unit, categories, series }
    charts.push({ id: 'c4', chartType: 'column', extraType: 'meter', title: '产值趋势', opts })
  }
  if (customers) {
    const { unit, scaled } = unitFor(whole(customers.map(({ data }) => data)))
    const series = customers.map(({ name, data }) => ({ name, data: scaled(round(data, 0)) }))
    charts.push({ id: 'c5', chartType: 'pie', group: `绩优客户(${unit})`, title: 'TOP5', opts: { series, unit } })
    // users cannot plan their sales yet, so the ring shows 100 %, or 0 % if there are no sales
    const totalSales = total(customers.map(({ data }) => data))
    const done = totalSales ? [{ name: '计划完成率', data: 1, color: '#1890ff' }] : []
    const ring = { series: done, startAngle: 1.5 }
    charts.push({ id: 'c9', chartType: 'arcbar', extraType: 'circle', title: '产品进度情况', opts: ring })
  }
  return charts
}
