/** For benchmarks: a thread that repeats a request until longest-wait.ts stops it, and reports its longest wait. */
import { Agent, request } from 'node:http'
import { parentPort, workerData } from 'node:worker_threads'

const { port, token, body, functionName = 'ZSGC', every = 50 } = workerData
const agent = new Agent({ keepAlive: true })
const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }

const ask = () =>
  new Promise((resolve, reject) => {
    const start = performance.now()
    const answered = () => resolve(performance.now() - start)
    // The end event comes only once the body has been read, so resume discards the body. A wait
    // thus lasts until the whole answer has arrived.
    request({ port, path: `/fn/${functionName}`, method: 'POST', agent, headers }, (reply) =>
      reply.resume().on('end', answered),
    )
      .on('error', reject)
      .end(JSON.stringify(body))
  })

const waits = [ask()]
const timer = setInterval(() => waits.push(ask()), every)
// Stopping the timer first settles which requests count. Those still under way are awaited, and
// the agent is destroyed last because that would cut them off.
parentPort.once('message', async () => {
  clearInterval(timer)
  parentPort.postMessage(Math.max(...(await Promise.all(waits))))
  agent.destroy()
})
