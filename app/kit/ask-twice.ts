/** After so many milliseconds a request has probably got lost. By itself it would fail only after a minute. */
const LOST = 6_000

/** Sends a request again if the first one seems lost, and takes the first answer. It must do no harm twice. */
export function askTwice<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  let timer: ReturnType<typeof setTimeout>
  const second = new Promise<Reply>((resolve, reject) => {
    timer = setTimeout(() => ask().then(resolve, reject), LOST)
  })
  return Promise.race([ask(), second]).finally(() => clearTimeout(timer))
}
