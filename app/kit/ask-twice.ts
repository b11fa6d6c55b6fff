/** A short request that has no answer by now got lost. The user would wait a minute for it. */
const LOST = 6_000

/** Asks a second time if the first request gets lost, and takes the answer that comes first. */
export function askTwice<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  let timer: ReturnType<typeof setTimeout>
  const second = new Promise<Reply>((resolve, reject) => {
    timer = setTimeout(() => ask().then(resolve, reject), LOST)
  })
  return Promise.race([ask(), second]).finally(() => clearTimeout(timer))
}
