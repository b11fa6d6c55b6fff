/** Some columns call their type "digit", others "number": both are the same. */
export { default } from '../number/index.ts'
