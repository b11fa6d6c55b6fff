/** A thread that opens `count` connections, each from its own address, sends `text` and reads no answer. */
import { connect } from 'node:net'
import { parentPort, workerData } from 'node:worker_threads'

const { port, count, text } = workerData
const sockets = Array.from({ length: count }, (_, at) => {
  const localAddress = `127.0.${1 + Math.floor(at / 200)}.${1 + (at % 200)}`
  const socket = connect({ port, host: '127.0.0.1', localAddress }).pause()
  socket.on('error', () => {}).write(text)
  return socket
})
parentPort.once('message', () => {
  for (const socket of sockets) socket.destroy()
})
