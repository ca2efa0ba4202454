/**
 * The embedded Postgres at work, in a thread of its own: a long question holds up no page, and can be stopped.
 * Plain JavaScript, because a thread starts without the loader that reads TypeScript.
 */
import { fsyncSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import { PGlite } from '@electric-sql/pglite'
import { SharedMemory, shareWithLibraries } from './embedded-memory.mjs'

const { folder, asked, program } = workerData

// Unless told otherwise it leaves writing to the system (-F), and a power cut could cost the whole database.
const startParams = [
  ...PGlite.defaultStartParams.filter(param => param !== '-F'),
  ...['-c', 'wal_sync_method=fsync'],
  // the usual 128 MB are taken at once, and a year of orders is read no faster with them
  ...['-c', 'shared_buffers=32MB'],
  // one question must not fill the disk
  ...['-c', 'temp_file_limit=1GB'],
]

const postgres = await PGlite.create({
  fs: new SharedMemory(folder),
  pgliteWasmModule: program,
  startParams,
})
const { Module: inside } = postgres
shareWithLibraries(inside)

const { stream_ops: files } = inside.FS.streams.find(stream => stream?.nfd !== undefined)
files.fsync = ({ nfd }) => {
  fsyncSync(nfd)
  return 0
}

// An error that is not Postgres's own leaves it half-way through something, and everybody after it would suffer.
const { _PostgresMainLoopOnce: work } = inside
inside._PostgresMainLoopOnce = () => {
  try {
    work()
  } catch (error) {
    if (error.status === undefined) process.exit(error instanceof RangeError ? tooDeep : broken)
    throw error
  }
}
const [broken, tooDeep] = [1, 54]

// A Postgres server is told by a signal to stop, which raises these flags. Here the other thread raises them.
const memory = new Int32Array(inside.wasmMemory.buffer)
const flags = [inside._QueryCancelPending, inside._InterruptPending].map(address => address / 4)

async function answer({ sql, values, channel }) {
  if (channel) await postgres.listen(channel, payload => parentPort.postMessage({ channel, payload }))
  else if (values) return (await postgres.query(sql, values)).rows
  else if (sql) await postgres.exec(sql)
  else await postgres.close()
}

let number = 0

/** A question can be stopped while its number stands in `asked`; the next one is not hit in its place. */
async function answerStoppably(question) {
  number++
  Atomics.store(asked, 0, number)
  try {
    return await answer(question)
  } finally {
    // a negative number: the flag is just being raised
    while (Atomics.compareExchange(asked, 0, number, 0) < 0);
    Atomics.store(memory, flags[0], 0)
  }
}

let done = Promise.resolve()
parentPort.on('message', question => {
  done = done
    .then(() => answerStoppably(question))
    .then(
      rows => parentPort.postMessage({ rows }),
      error => {
        // what stands behind it would be done outside of any transaction, with all rights
        if (question.sql === 'begin') throw error
        // not the whole error: it repeats the values, and those hold PINs and letters
        const { message, code, detail, hint, where, constraint, routine } = error
        parentPort.postMessage({ error: { message, code, detail, hint, where, constraint, routine } })
      },
    )
})
parentPort.postMessage({ rows: [{ memory, flags }] })
