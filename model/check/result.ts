/** What nearly every check answers. `msg` is for people; a filler's `data` goes into its field. */
export interface CheckResult<Data = any> {
  result: boolean
  msg: string
  data?: Data
}

export const passed = <Data>(msg: string, data?: Data): CheckResult<Data> => ({ result: true, msg, data })
export const failed = <Data>(msg: string, data?: Data): CheckResult<Data> => ({ result: false, msg, data })
