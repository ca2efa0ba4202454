/** `npm start`: installs what is missing, builds the pages when they changed, and starts the service. */
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { installPackages, root, run, stop } from './install.mjs'

installPackages()
if (newest(['apps', 'domain', 'vite.config.ts', 'package-lock.json']) > newest(['dist'])) {
  console.log('Preparando las páginas…')
  if (run('npx', ['vite', 'build', '--logLevel', 'error']) !== 0)
    stop('No se han podido preparar las páginas.')
}
const { register } = await import('tsx/esm/api')
register()
await import('../backend/server/main.ts')

/** When the newest of these files or folders was written. */
function newest(paths) {
  return Math.max(
    ...paths.map(path => {
      const full = join(root, path)
      if (!existsSync(full)) return 0
      const found = statSync(full)
      return found.isDirectory() ? newest(readdirSync(full).map(name => join(path, name))) : found.mtimeMs
    }),
  )
}
