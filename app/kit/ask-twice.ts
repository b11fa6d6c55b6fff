/** After this time a request has probably got lost. By itself it would fail only after a minute. */
const LOST_AFTER = 6_000

/** Asks the server again if the first request seems lost. Only for questions: a new record could be stored twice. */
export function askTwice<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  let timer: ReturnType<typeof setTimeout>
  const second = new Promise<Reply>((resolve, reject) => {
    timer = setTimeout(() => ask().then(resolve, reject), LOST_AFTER)
  })
  return Promise.race([ask(), second]).finally(() => clearTimeout(timer))
}
