/** Fields that are on or off. Records hold the texts "1" and "0"; the number 1 counts as on too. */
export const isOn = (value: unknown) => String(value) === '1'

export const toggled = (value: unknown) => (isOn(value) ? '0' : '1')
