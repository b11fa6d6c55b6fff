/** Joins the files of the shared library. */
import * as company from './company.ts'
import { fun } from './fun.ts'
import * as page from './page.ts'
import * as request from './request.ts'
import * as rights from './rights.ts'
import * as routes from './routes.ts'
import * as startup from './startup.ts'
import { ready } from './ready.ts'

const members = { ...request, ...routes, ...page, ...company, ...rights, ...startup, ready }

export type Members = typeof members

export { fun }
export default Object.assign(fun, members)
