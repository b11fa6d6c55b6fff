/** Codes of the network and of PostgreSQL, and messages of the driver, whose errors have no code. */
const SIGNS =
  /^(ECONN\w+|EPIPE|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|ENOTFOUND|EAI_AGAIN|08...|57P0.|53300)$|^Connection terminated|^Client (has encountered a connection error|was closed)|^Query read timeout|^timeout (exceeded|expired)/

/** Whether a query failed only because the database can't be reached: such failures must not fill the log. */
export const isOutOfReach = (error: unknown) => {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown }
  return SIGNS.test(String(code)) || SIGNS.test(String(message))
}

/** Tells the operator which database can't be opened, and why, without its password. */
export function unreachable(url: string, error: unknown): Error {
  const { code, message } = error as { code?: string; message?: string }
  if (code === 'ERR_INVALID_URL')
    return new Error('DATABASE_URL is no address. In its password write %2F for /, %23 for #, and %3F for ?.')
  const { host, pathname } = URL.canParse(url) ? new URL(url) : { host: '', pathname: '' }
  const place = `${host}${decodeURI(pathname)}`
  return new Error(`The database ${place} that DATABASE_URL names can't be opened: ${message || code}`)
}
