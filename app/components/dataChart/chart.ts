/** Translates a page's description of a chart for the drawing library. */
import type { EChartsCoreOption } from 'echarts/core'

export interface ChartSeries {
  name: string
  /** A value for each category; round charts have a single one. */
  data: number | number[]
  color?: string
}

export interface ChartOptions {
  categories?: string[]
  series: ChartSeries[]
  unit?: string
  enableScroll?: boolean
  /** Where a ring begins to fill: 0 is on the right, 0.5 at the bottom, 1 on the left, 1.5 at the top. */
  startAngle?: number
}

export interface ChartDescriptor {
  id: string
  chartType: string
  extraType?: string
  /** The heading above the chart. */
  group?: string
  title: string
  opts: ChartOptions
}

const COLOURS = ['#1890ff', '#61a706', '#ffa940', '#f5567b', '#13c2c2', '#9254de', '#d4b106', '#8c8c8c']
const GREY = '#6b6d71'
const LINES = '#ebedf0'
const small = { fontSize: 12, color: GREY }

/** A slice of a round chart, or a value of a month, that the user has tapped. */
interface Tapped {
  name: string
  seriesName: string
  value: number
  isRound: boolean
}

const wordsOf = ({ name, seriesName, value, isRound }: Tapped) =>
  isRound ? ` ${name}:${value}` : `${name} ${seriesName}:${value}`

/** A tap on a month shows only its greatest values: more would not fit. */
const MOST_VALUES = 8
const greatest = (tapped: Tapped[]) =>
  tapped.length > MOST_VALUES ? [...tapped].sort((one, other) => other.value - one.value).slice(0, MOST_VALUES) : tapped

const tooltip = (isRound: boolean) => ({
  trigger: isRound ? 'item' : 'axis',
  // otherwise the text would be HTML, and a name that a user has typed could run a script
  renderMode: 'richText',
  textStyle: { fontSize: 12 },
  confine: true,
  formatter: (tapped: Tapped | Tapped[]) =>
    greatest([tapped].flat())
      .map((one) => wordsOf({ ...one, isRound }))
      .join('\n'),
})

const legend = { icon: 'circle', itemWidth: 8, itemHeight: 8, textStyle: { fontSize: 12 } }

const emptyText = (series: ChartSeries[]) => ({
  show: !series.length,
  text: '空空如也',
  left: 'center',
  top: 'middle',
  textStyle: { fontSize: 14, fontWeight: 'normal', color: GREY },
})

const overTime = ({ categories, series, unit }: ChartOptions, look: object): EChartsCoreOption => ({
  title: emptyText(series),
  tooltip: tooltip(false),
  legend: { ...legend, type: 'scroll', top: 4, left: 12, right: 12 },
  grid: { top: 60, right: 18, bottom: 8, left: 12, containLabel: true },
  xAxis: {
    type: 'category',
    data: categories,
    // six months fit side by side when the years have two digits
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

/** A customer who has returned more than he bought is in the legend, and has no slice. */
const slices = (series: ChartSeries[]) =>
  series.map(({ name, data, color }) => ({ name, value: Math.max(Number(data), 0), itemStyle: { color } }))

const kinds: Record<string, (opts: ChartOptions) => EChartsCoreOption> = {
  'line/default': (opts) => overTime(opts, { type: 'line', symbolSize: 7, lineStyle: { width: 2.5 } }),

  'column/meter': (opts) => overTime(opts, { type: 'bar', stack: 'all', barMaxWidth: 28 }),

  'pie/group': ({ series }) => ({
    title: emptyText(series),
    tooltip: tooltip(true),
    // beside the circle there is room for long names
    legend: {
      ...legend,
      type: 'scroll',
      orient: 'vertical',
      left: '48%',
      top: 'middle',
      // six firms with two-line names take the whole height
      itemGap: series.some(({ name }) => name.length > 9) ? 4 : 12,
      textStyle: { fontSize: 13, lineHeight: 16, width: 160, overflow: 'break' },
      formatter: (name: string) => `${name} ${series.find((one) => one.name === name)?.data}`,
    },
    series: [
      {
        type: 'pie',
        radius: '88%',
        width: '50%',
        // when all values are 0, the library would draw equal slices
        stillShowZeroSum: false,
        showEmptyCircle: false,
        label: { show: false },
        data: slices(series),
      },
    ],
  }),

  /** A ring, full at 1. */
  'arcbar/circle': ({ series: [one], startAngle = 0 }) => {
    const filledPart = Number(one?.data ?? 0)
    return {
      title: {
        text: one ? `${Math.round(filledPart * 100)}%` : '0%',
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
            { value: filledPart, itemStyle: { color: one?.color } },
            { value: Math.max(1 - filledPart, 0), itemStyle: { color: LINES } },
          ],
        },
      ],
    }
  },
}

export const drawingOf = (
  chartType: string,
  extraType: string,
  opts: ChartOptions,
  enlargement = 1,
): EChartsCoreOption => ({
  color: COLOURS,
  ...(enlarged(kinds[`${chartType}/${extraType}`]!(opts), enlargement) as EChartsCoreOption),
})

const SIZES = ['fontSize', 'lineHeight', 'itemWidth', 'itemHeight']

/** On a canvas letters do not grow when the user sets larger ones on his phone. */
function enlarged(value: unknown, by: number): unknown {
  if (by === 1 || typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map((one) => enlarged(one, by))
  const entries = Object.entries(value).map(([key, one]) => [key, SIZES.includes(key) ? one * by : enlarged(one, by)])
  return Object.fromEntries(entries)
}
