/** The answer of nearly every check. `msg` is for users. A function that fills a field returns its value as `data`. */
export interface CheckResult<Data = any> {
  result: boolean
  msg: string
  data: Data
}

export const passed = <Data = undefined>(msg: string, data?: Data) => ({ result: true, msg, data }) as CheckResult<Data>
export const failed = <Data = undefined>(msg: string, data?: Data) =>
  ({ result: false, msg, data }) as CheckResult<Data>
