import { counted } from '../words.ts'

export default counted('个文件')
