/** The path from a page to the pictures, such as "../../". The bar sends it as a command when the page is shown. */
export const pathToRoot = (route: string) => '../'.repeat(route.split('/').length - 1)

export const isPathToRoot = (command: string) => command.includes('../')
