/** A short question without an answer by now is lost: all that waits for it would wait a minute. */
const LOST = 6_000

/** Asks a second time where the first gets lost on its way; what comes first counts. */
export function askTwice<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  let timer: ReturnType<typeof setTimeout>
  const second = new Promise<Reply>((resolve, reject) => {
    timer = setTimeout(() => ask().then(resolve, reject), LOST)
  })
  return Promise.race([ask(), second]).finally(() => clearTimeout(timer))
}
