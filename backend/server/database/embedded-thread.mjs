/**
 * The embedded Postgres at work, in a thread of its own: a long question holds up no page, and can be cut off.
 * Plain JavaScript, because a thread starts without the loader that reads TypeScript.
 */
import { fsyncSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import { PGlite } from '@electric-sql/pglite'

// Unless told otherwise it leaves writing to the system (-F), and a power cut could cost the whole database.
const startParams = [
  ...PGlite.defaultStartParams.filter(param => param !== '-F'),
  ...['-c', 'wal_sync_method=fsync'],
  // the usual 128 MB are taken at once, and a year of orders is read no faster with them
  ...['-c', 'shared_buffers=32MB'],
]
const postgres = await PGlite.create(workerData, { startParams })
const { stream_ops: files } = postgres.Module.FS.streams.find(stream => stream?.nfd !== undefined)
files.fsync = ({ nfd }) => {
  fsyncSync(nfd)
  return 0
}

async function answer({ sql, values, channel }) {
  if (channel) await postgres.listen(channel, payload => parentPort.postMessage({ channel, payload }))
  else if (values) return (await postgres.query(sql, values)).rows
  else if (sql) await postgres.exec(sql)
  else await postgres.close()
}

let done = Promise.resolve()
parentPort.on('message', question => {
  done = done
    .then(() => answer(question))
    .then(
      rows => parentPort.postMessage({ rows }),
      error => {
        // what stands behind it would be done outside of any transaction, with all rights
        if (question.sql === 'begin') throw error
        // not the whole error: it repeats the values, and those hold PINs and letters
        const { message, code, detail, hint, where } = error
        parentPort.postMessage({ error: { message, code, detail, hint, where } })
      },
    )
})
parentPort.postMessage({ rows: [] })
