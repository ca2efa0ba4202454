/** Errors are one line in the log each, with their time and without the addresses of people. */
import { join } from 'node:path'
import { inspect } from 'node:util'
import { SettingsError } from './settings.ts'

/** From here on all that the backend, its libraries and Node say to be wrong is written so. */
export function keepLog() {
  for (const level of ['error', 'warn'] as const)
    console[level] = (...said: unknown[]) =>
      process.stderr.write(`${new Date().toISOString()} ${asLogged(said)}\n`)
  process.removeAllListeners('warning').on('warning', warning => console.warn(warning))
}

/** A wrong setting is told to whoever has written it, with the address that stands there. */
export const asLogged = (said: unknown[]) =>
  said
    .map(thing => (thing instanceof SettingsError ? thing.message : withoutPeople(asText(thing))))
    .join(' ')
    .replace(/\s*\n\s*/g, ' · ')

const project = join(import.meta.dirname, '../..')

/** An error's own words, without the rows that the database adds to them, and where in our own code it happened. */
function asText(thing: unknown): string {
  if (typeof thing === 'string') return thing
  if (!(thing instanceof Error)) return inspect(thing, { breakLength: Infinity })
  const { code, cause } = thing as { code?: string; cause?: unknown }
  const places = (thing.stack ?? '')
    .split('\n')
    .filter(line => /^\s+at /.test(line) && !/node:|node_modules/.test(line))
    .map(line => line.trim().replace('file://', '').replace(`${project}/`, ''))
  const why = cause ? `, porque ${asText(cause)}` : ''
  return [`${thing.name}: ${thing.message}${code ? ` (${code})` : ''}${why}`, ...places.slice(0, 5)].join(' ')
}

/** This machine's own addresses tell nothing of anybody. */
const addresses = [
  /[^\s<>"'(),:;=]+@[\w-]+(\.[\w-]+)+/g,
  /(::ffff:)?\b(?!127\.)\d{1,3}(\.\d{1,3}){3}\b/gi,
  /(?<![\w:])(?=[\da-f:]*::|([\da-f]+:){7})[\da-f:]{3,}(?![\w:])/gi,
  // with its country, or as it is written in Spain
  /\+\d[\d .()-]{7,}\d|(?<![\w.:-])(34)?[6-9]\d\d([ .-]?\d){6}(?![\w-])/g,
]

const withoutPeople = (line: string) =>
  addresses.reduce((text, address) => text.replace(address, '***'), line)
