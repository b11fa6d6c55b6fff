/**
 * The path from a page to the pictures, such as "../../". The bar at the top of a page tells the page this path, and
 * the page stores it in `limit.route`. No code reads that field.
 */
export const pathToRoot = (route: string) => '../'.repeat(route.split('/').length - 1)

export const isPathToRoot = (command: string) => command.includes('../')
