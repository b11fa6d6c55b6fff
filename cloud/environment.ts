import { MOBILE_NUMBER } from '#model/phone.ts'

/** Reads environment variables as numbers, addresses and so on. A wrong value ends the start with an error. */
export function environment(env: Record<string, string | undefined>) {
  const text = (name: string, otherwise = '') => env[name]?.trim() || otherwise

  /** The error message ends with `wanted`. It does not show the value, which may be secret. */
  function fitting(name: string, otherwise: string, fits: RegExp, wanted: string) {
    const value = text(name, otherwise)
    if (value && !fits.test(value)) throw new Error(`The setting ${name} must be ${wanted}.`)
    return value
  }

  return {
    text,
    number: (name: string, otherwise: number) =>
      Number(fitting(name, String(otherwise), /^\d{1,9}$/, 'a whole number, without a unit')),
    /** Accepts quotes around the value: containers pass them on from their settings file. */
    isProduction: () =>
      fitting('NODE_ENV', '', /^(["']?)\s*(production|development|test)\s*\1$/, 'production, or nothing').includes(
        'production',
      ),
    isOn: (name: string) => fitting(name, '', /^[01]$/, '1 for yes, or 0 for no') === '1',
    address: (name: string, ...protocols: string[]) =>
      fitting(
        name,
        '',
        new RegExp(`^(${protocols.join('|')})://[^\\s"<>]+$`),
        `an address that begins with ${protocols.map((one) => `${one}://`).join(' or ')}`,
      ),
    phone: (name: string, otherwise: string) =>
      fitting(name, otherwise, MOBILE_NUMBER, 'a phone number, by which one signs in'),
    list: (name: string, otherwise: string, fits = /./, wanted = '') => {
      const all = text(name, otherwise)
        .split(/[,，]/)
        .map((one) => one.trim())
        .filter(Boolean)
      if (!all.every((one) => fits.test(one))) throw new Error(`The setting ${name} must be ${wanted}.`)
      return all
    },
  }
}
