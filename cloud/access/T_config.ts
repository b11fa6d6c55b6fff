import { ignored, keptByServer } from './rules/shared.ts'

/** Apps offer their own route table here at every start; it is the server's that counts. */
export default { ...keptByServer, writes: ignored }
