/** What nearly every check answers. `msg` is for people; a filler's `data` goes into its field. */
export interface CheckResult<Data = any> {
  result: boolean
  msg: string
  data: Data
}

export const passed = <Data = undefined>(msg: string, data?: Data) => ({ result: true, msg, data }) as CheckResult<Data>
export const failed = <Data = undefined>(msg: string, data?: Data) =>
  ({ result: false, msg, data }) as CheckResult<Data>
