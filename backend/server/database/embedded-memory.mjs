/**
 * Lets the embedded Postgres work in memory that another thread sees too. A program says what memory it takes where it
 * lists its imports, and only that entry changes.
 */
import { readFileSync } from 'node:fs'
import { NodeFS } from '@electric-sql/pglite/nodefs'

const libraries = '/pglite/lib/postgresql'
/** In pages of 64 kB: 128 MB at first, and never more than 1 GB. */
const size = { initial: 2048, maximum: 16384 }

export const program = () =>
  WebAssembly.compile(
    forSharedMemory(readFileSync(new URL('pglite.wasm', import.meta.resolve('@electric-sql/pglite')))),
  )

/** The data folder, for a Postgres in shared memory. */
export class SharedMemory extends NodeFS {
  async init(postgres, options) {
    const { emscriptenOpts } = await super.init(postgres, options)
    const wasmMemory = new WebAssembly.Memory({ ...size, shared: true })
    return { emscriptenOpts: { ...emscriptenOpts, wasmMemory } }
  }
}

/** Postgres loads these when it first needs them. */
export function shareWithLibraries({ FS }) {
  for (const name of FS.readdir(libraries).filter(name => name.endsWith('.so'))) {
    const file = `${libraries}/${name}`
    FS.writeFile(file, forSharedMemory(Buffer.from(FS.readFile(file))))
  }
}

const importSection = 2
const memoryEntry = Buffer.from('\x03env\x06memory\x02', 'latin1')
const [withLimit, shared] = [1, 2]

function forSharedMemory(wasm) {
  let start = 8
  while (wasm[start] !== importSection) {
    const [length, content] = readNumber(wasm, start + 1)
    start = content + length
  }
  const [length, content] = readNumber(wasm, start + 1)
  const kind = wasm.indexOf(memoryEntry) + memoryEntry.length
  const [, limit] = readNumber(wasm, kind + 1)
  const [, end] = wasm[kind] & withLimit ? readNumber(wasm, limit) : [0, limit]
  const entry = Buffer.from([withLimit | shared, ...wasm.subarray(kind + 1, limit), ...number(size.maximum)])
  return Buffer.concat([
    wasm.subarray(0, start + 1),
    Buffer.from(number(length + entry.length - (end - kind))),
    wasm.subarray(content, kind),
    entry,
    wasm.subarray(end),
  ])
}

/** Numbers are written in groups of seven bits, the lowest first. Answers where the next thing stands, too. */
function readNumber(bytes, at) {
  let number = 0
  for (let shift = 0; ; shift += 7) {
    const byte = bytes[at++]
    number += (byte & 127) * 2 ** shift
    if (byte < 128) return [number, at]
  }
}

const number = value => (value < 128 ? [value] : [(value & 127) | 128, ...number(value >>> 7)])
