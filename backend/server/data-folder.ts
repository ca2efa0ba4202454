/** Customers, their letters and everybody's hashed passwords lie in the data folder: nobody else on the machine reads it. */
import { chmodSync, existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'

const ours = /^(postgres|earlier|mail|vite|in-use)\b/

export function closeToOthers(dataDir: string) {
  process.umask(0o077)
  if (!existsSync(dataDir)) return
  const inside = readdirSync(dataDir, { withFileTypes: true })
  // a folder that serves something else too is not ours to close
  const folders = inside.every(({ name }) => ours.test(name))
    ? [dataDir]
    : inside
        .filter(entry => entry.isDirectory() && ours.test(entry.name))
        .map(({ name }) => join(dataDir, name))
  for (const folder of folders) {
    try {
      chmodSync(folder, 0o700)
    } catch {
      console.warn(`DATA_DIR: ${folder} es de otro usuario del sistema, que puede leer los datos.`)
    }
  }
}
