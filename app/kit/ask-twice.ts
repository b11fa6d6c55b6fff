/** After this time a request has probably got lost. By itself it would fail only after a minute. */
const LOST_AFTER = 6_000

/** For requests that may arrive twice, such as questions. Sends a second one if the first seems lost. */
export function askTwice<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  let timer: ReturnType<typeof setTimeout>
  const second = new Promise<Reply>((resolve, reject) => {
    timer = setTimeout(() => ask().then(resolve, reject), LOST_AFTER)
  })
  return Promise.race([ask(), second]).finally(() => clearTimeout(timer))
}
