/** What the files of `backend/schema` say. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const folder = join(import.meta.dirname, '../../schema')

export interface Schema {
  statements: string[]
  /** In their order; the first one is number 1. */
  changes: string[]
}

export function readFiles(files: string[]): Schema {
  const changes = files.filter(file => file.startsWith('changes/'))
  const misplaced = changes.find((file, place) => Number.parseInt(file.slice(8), 10) !== place + 1)
  if (misplaced) throw new Error(`${misplaced}: two changes have the same number, or one is missing`)
  const read = (file: string) => readFileSync(join(folder, file), 'utf8')
  return {
    statements: inOrder(
      statementsOf(
        files
          .filter(file => !changes.includes(file))
          .map(read)
          .join('\n'),
      ),
    ),
    changes: changes.map(read),
  }
}

/** All that lie there, in their order. */
export const filesThere = () =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map(file => file.replaceAll('\\', '/'))
    .filter(file => file.endsWith('.sql'))
    .sort()

/** Takes a script apart at its semicolons, and leaves out the comments between them. */
function statementsOf(script: string): string[] {
  const pieces = /--[^\n]*|\/\*.*?\*\/|(\$\w*\$).*?\1|'[^']*'|"[^"]*"|[\w\s]+|./gs
  const statements = ['']
  for (const [piece] of script.matchAll(pieces)) {
    if (piece === ';') statements.push('')
    else if (!/^(--|\/\*)/.test(piece)) statements[statements.length - 1] += piece
  }
  return statements.map(statement => statement.trim()).filter(statement => statement !== '')
}

/** What is made first, and next. Whatever else is said of these things comes last. */
const kinds = [
  /^(create schema|alter default privileges)\b/,
  /^create (type|domain|sequence|(unlogged )?table)\b/,
  /^create view\b/,
  /^create (function|procedure)\b/,
  /^do\b/,
  /^(?!call \S+\(\))/,
  // what is called without naming anything looks at all of it
  /^/,
]

/** So that files may name what stands in any other one: each thing is made after those that it names. */
function inOrder(statements: string[]): string[] {
  const makers = new Map<string, string[]>()
  for (const statement of statements) {
    const [, name] =
      /^create (?:unlogged )?(?:type|domain|sequence|table|view|function|procedure) ([\w.]+)/i.exec(
        statement,
      ) ?? []
    if (name) makers.set(name, [...(makers.get(name) ?? []), statement])
  }
  const ordered = new Set<string>()
  const begun = new Set<string>()
  const add = (statement: string) => {
    if (begun.has(statement)) return
    begun.add(statement)
    for (const name of namesIn(statement)) makers.get(name)?.forEach(add)
    ordered.add(statement)
  }
  for (const kind of kinds) statements.filter(statement => kind.test(statement)).forEach(add)
  return [...ordered]
}

function namesIn(statement: string) {
  // the steps of a plpgsql function are looked up when it runs, and may call each other in a ring
  const looked = /\blanguage plpgsql\b/.test(statement) ? statement.replace(/\$\$.*\$\$/s, '') : statement
  return looked.replace(/--.*/g, '').match(/\b\w+\.\w+/g) ?? []
}
