/** A chart as a page describes it, and as the drawing library wants it. */
import type { EChartsCoreOption } from 'echarts/core'

export interface ChartSeries {
  name: string
  /** One value for each category; a single one in round charts. */
  data: number | number[]
  color?: string
}

export interface ChartOptions {
  categories?: string[]
  series: ChartSeries[]
  unit?: string
  enableScroll?: boolean
  /** Of a ring: where it begins, as a part of half a turn, clockwise from three o'clock. */
  startAngle?: number
}

export interface ChartDescriptor {
  id: string
  chartType: string
  extraType?: string
  /** Stands above the chart. */
  group?: string
  title: string
  opts: ChartOptions
}

const COLOURS = ['#1890ff', '#61a706', '#ffa940', '#f5567b', '#13c2c2', '#9254de', '#d4b106', '#8c8c8c']
const GREY = '#6b6d71'
const LINES = '#ebedf0'
const small = { fontSize: 12, color: GREY }

/** What a touch shows of one value; a slice has no category. */
const wordsOf = ({ name, seriesName, value, isRound }: Touched) =>
  isRound ? ` ${name}:${value}` : `${name} ${seriesName}:${value}`

interface Touched {
  name: string
  seriesName: string
  value: number
  isRound: boolean
}

/** As many lines as a chart is high; the legend hides series, and so leads to the others. */
const READABLE = 8
const greatest = (touched: Touched[]) =>
  touched.length > READABLE ? [...touched].sort((one, other) => other.value - one.value).slice(0, READABLE) : touched

const tooltip = (isRound: boolean) => ({
  trigger: isRound ? 'item' : 'axis',
  // names are what people have typed: drawn, never read as markup
  renderMode: 'richText',
  textStyle: { fontSize: 12 },
  confine: true,
  formatter: (touched: Touched | Touched[]) =>
    greatest([touched].flat())
      .map((one) => wordsOf({ ...one, isRound }))
      .join('\n'),
})

const legend = { icon: 'circle', itemWidth: 8, itemHeight: 8, textStyle: { fontSize: 12 } }

/** Where there is nothing to draw yet. */
const notice = (series: ChartSeries[]) => ({
  show: !series.length,
  text: '空空如也',
  left: 'center',
  top: 'middle',
  textStyle: { fontSize: 14, fontWeight: 'normal', color: GREY },
})

/** Values over categories. */
const overTime = ({ categories, series, unit }: ChartOptions, look: object): EChartsCoreOption => ({
  title: notice(series),
  tooltip: tooltip(false),
  legend: { ...legend, type: 'scroll', top: 4, left: 12, right: 12 },
  grid: { top: 60, right: 18, bottom: 8, left: 12, containLabel: true },
  xAxis: {
    type: 'category',
    data: categories,
    // six months fit beside each other without their century
    axisLabel: { ...small, interval: 0, formatter: (month: string) => month.slice(2), hideOverlap: true },
    axisLine: { lineStyle: { color: LINES } },
    axisTick: { show: false },
  },
  yAxis: {
    type: 'value',
    name: series.length ? unit : '',
    nameTextStyle: small,
    axisLabel: small,
    splitLine: { lineStyle: { color: LINES } },
  },
  series: series.map(({ name, data, color }) => ({ name, data, color, ...look })),
})

/** Who has brought back more than he bought has a line in the legend, and no part of the circle. */
const slices = (series: ChartSeries[]) =>
  series.map(({ name, data, color }) => ({ name, value: Math.max(Number(data), 0), itemStyle: { color } }))

/** By kind and sub-kind. */
const kinds: Record<string, (opts: ChartOptions) => EChartsCoreOption> = {
  'line/default': (opts) => overTime(opts, { type: 'line', symbolSize: 7, lineStyle: { width: 2.5 } }),

  'column/meter': (opts) => overTime(opts, { type: 'bar', stack: 'all', barMaxWidth: 28 }),

  'pie/group': ({ series }) => ({
    title: notice(series),
    tooltip: tooltip(true),
    // beside the circle there is room for long names
    legend: {
      ...legend,
      type: 'scroll',
      orient: 'vertical',
      left: '48%',
      top: 'middle',
      // the full names of firms take two lines, and six of them the whole height
      itemGap: series.some(({ name }) => name.length > 9) ? 4 : 12,
      textStyle: { fontSize: 13, lineHeight: 16, width: 160, overflow: 'break' },
      formatter: (name: string) => `${name} ${series.find((one) => one.name === name)?.data}`,
    },
    series: [
      {
        type: 'pie',
        radius: '88%',
        width: '50%',
        // nothing sold is no equal share for everybody
        stillShowZeroSum: false,
        showEmptyCircle: false,
        label: { show: false },
        data: slices(series),
      },
    ],
  }),

  /** A ring, full at 1. */
  'arcbar/circle': ({ series: [one], startAngle = 0 }) => {
    const done = Number(one?.data ?? 0)
    return {
      title: {
        text: one ? `${Math.round(done * 100)}%` : '0%',
        subtext: one?.name ?? '',
        left: 'center',
        top: '38%',
        itemGap: 4,
        textStyle: { fontSize: 24 },
        subtextStyle: small,
      },
      series: [
        {
          type: 'pie',
          radius: ['64%', '80%'],
          startAngle: -180 * startAngle,
          silent: true,
          label: { show: false },
          data: [
            { value: done, itemStyle: { color: one?.color } },
            { value: Math.max(1 - done, 0), itemStyle: { color: LINES } },
          ],
        },
      ],
    }
  },
}

/** `letters` says how many times their usual size they have, for eyes that want large type. */
export const drawingOf = (
  chartType: string,
  extraType: string,
  opts: ChartOptions,
  letters = 1,
): EChartsCoreOption => ({
  color: COLOURS,
  ...(enlarged(kinds[`${chartType}/${extraType}`]!(opts), letters) as EChartsCoreOption),
})

const SIZES = ['fontSize', 'lineHeight', 'itemWidth', 'itemHeight']

/** What is drawn does not follow the phone's letters by itself. */
function enlarged(value: unknown, by: number): unknown {
  if (by === 1 || typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map((one) => enlarged(one, by))
  const entries = Object.entries(value).map(([key, one]) => [key, SIZES.includes(key) ? one * by : enlarged(one, by)])
  return Object.fromEntries(entries)
}
