/** Makes the embedded database in a new folder. A process of its own, which takes much memory and gives it back. */
import { PGlite } from '@electric-sql/pglite'

try {
  const postgres = await PGlite.create(process.argv[2])
  await postgres.close()
} catch ({ message, errno }) {
  process.send({ message, errno })
  process.exitCode = 1
}
process.disconnect()
