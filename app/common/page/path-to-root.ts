/**
 * The path from a page to the pictures, such as "../../". The bar sends this path to its page, which stores it in
 * `limit.route`. No code reads that field.
 */
export const pathToRoot = (route: string) => '../'.repeat(route.split('/').length - 1)

export const isPathToRoot = (command: string) => command.includes('../')
