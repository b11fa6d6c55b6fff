/** A short question that has no answer by now got lost. Its user would wait a minute for the first one. */
const LOST = 6_000

/** Asks a second time if the first question gets lost, and takes the answer that comes first. */
export function askTwice<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  let timer: ReturnType<typeof setTimeout>
  const second = new Promise<Reply>((resolve, reject) => {
    timer = setTimeout(() => ask().then(resolve, reject), LOST)
  })
  return Promise.race([ask(), second]).finally(() => clearTimeout(timer))
}
