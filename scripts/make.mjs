/**
 * Makes the packages and the pages, unless those that are there were made from what is here now. New ones are made beside
 * the old ones and take their place whole, so whoever stops a start half-way leaves no half of them. Of several processes
 * one does it, and the others wait. Needs nothing but Node.
 */
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { lockFolder } from '../backend/server/folder-lock.mjs'

const root = join(import.meta.dirname, '..')
const workshop = join(root, '.making')

export async function installPackages() {
  refuseOldNode()
  await make('node_modules', {
    isThere: areInstalled,
    announcement: 'Instalando los paquetes…',
    async work(folder) {
      for (const file of ['package.json', 'package-lock.json', '.npmrc'])
        if (existsSync(join(root, file))) cpSync(join(root, file), join(folder, file))
      const how = '--include=dev --no-audit --no-fund --loglevel=error'.split(' ')
      // without internet npm would try in vain for minutes, package by package
      const line = (await isRegistryReached()) ? '--prefer-offline' : '--offline'
      return run('npm', ['ci', '--prefix', folder, ...how, line], { cwd: folder })
    },
    failure:
      'No se han podido instalar los paquetes. La primera vez, y con cada versión nueva, hace falta internet: ' +
      'vienen de registry.npmjs.org.',
  })
}

export async function buildPages() {
  // the icons that a restaurant starts with are the backend's
  const data = ['backend/schema', 'backend/demo']
  const how = ['scripts/icon-font.ts', 'scripts/public-pages.ts', 'vite.config.ts', 'package-lock.json']
  const source = fingerprint(['apps', 'domain', ...data, ...how])
  const list = join(root, 'dist/.made-from')
  await make('dist', {
    isThere() {
      const [madeFrom, ...files] = existsSync(list) ? readFileSync(list, 'utf8').split('\n') : []
      return madeFrom === source && files.every(file => existsSync(join(root, file)))
    },
    announcement: 'Preparando las páginas…',
    async work(folder) {
      const vite = join(root, 'node_modules/vite/bin/vite.js')
      const output = ['--outDir', join(folder, 'dist'), '--logLevel', 'error']
      // also when a test is the first to need them
      const env = { ...process.env, NODE_ENV: 'production' }
      const status = await run(process.execPath, [vite, 'build', ...output], { cwd: root, env })
      if (status === 0)
        writeFileSync(join(folder, 'dist/.made-from'), [source, ...filesIn('dist', folder)].join('\n'))
      return status
    },
    failure: 'No se han podido preparar las páginas.',
  })
}

/** `work` makes a folder of this name inside the one that it is given, and answers 0. */
async function make(name, { isThere, announcement, work, failure }) {
  if (isThere()) return
  const letGo = await takeWorkshop()
  // another process may have made it meanwhile
  const isWanted = !isThere()
  const isMade = isWanted && (await makeBeside(name, announcement, work))
  clearWorkshop()
  letGo()
  if (isWanted && !isMade) stop(isShortOfMemory ? 'Falta memoria: hace falta 1 GB.' : failure)
}

async function makeBeside(name, announcement, work) {
  clearWorkshop()
  console.log(announcement)
  const folder = mkdtempSync(join(workshop, `${name}-`))
  if ((await work(folder)) !== 0) return false
  if (existsSync(join(root, name))) renameSync(join(root, name), join(folder, 'old'))
  renameSync(join(folder, name), join(root, name))
  return true
}

async function takeWorkshop() {
  for (let tries = 0; ; tries++) {
    const letGo = await lockFolder(workshop).catch(({ message }) =>
      stop(
        `Esta versión está sin preparar, y aquí no se puede escribir (${message}). Su dueño la prepara con «npm run build».`,
      ),
    )
    if (letGo) return letGo
    if (!tries) console.log('Otro proceso prepara ya esta versión. Se espera a que termine…')
    await setTimeout(300)
  }
}

/** Of a start that was killed, npm may still be at work there: it is left to the next time. */
function clearWorkshop() {
  for (const name of readdirSync(workshop)) {
    if (name === 'in-use') continue
    try {
      rmSync(join(workshop, name), { recursive: true, force: true, maxRetries: 3 })
    } catch {}
  }
}

async function isRegistryReached() {
  const question = 'view vite version --prefer-online --fetch-retries=1 --fetch-retry-mintimeout=1000'.split(
    ' ',
  )
  return (await run('npm', question, { stdio: 'ignore' })) === 0
}

/** npm lists in its folder what it has installed, once it is done. */
function areInstalled() {
  const there = packagesIn('node_modules/.package-lock.json')
  const isThere = ([place, { integrity, optional }]) =>
    place === '' || (place in there ? there[place].integrity === integrity : optional)
  return Object.entries(packagesIn('package-lock.json')).every(isThere)
}

const packagesIn = list =>
  existsSync(join(root, list)) ? JSON.parse(readFileSync(join(root, list), 'utf8')).packages : {}

/** Of everything that stands in these folders and files, but for the tests. */
function fingerprint(paths) {
  const hash = createHash('sha256').update(process.versions.node)
  const files = paths.flatMap(path => filesIn(path)).filter(file => !file.endsWith('.test.ts'))
  for (const file of files) hash.update(`\n${file}\n`).update(readFileSync(join(root, file)))
  return hash.digest('hex')
}

function filesIn(path, start = root) {
  if (!statSync(join(start, path)).isDirectory()) return path
  return readdirSync(join(start, path))
    .sort()
    .flatMap(name => filesIn(`${path}/${name}`, start))
}

/** The system has ended a program that took too much, or Node has given up. */
let isShortOfMemory = false

/** Answers how it ended, 0 if well. Whoever stops this process stops it too. */
async function run(command, args, options) {
  const program = spawn(command, args, { stdio: 'inherit', shell: process.platform === 'win32', ...options })
  const giveUp = signal => {
    program.kill(signal)
    process.exit(1)
  }
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  for (const signal of signals) process.once(signal, giveUp)
  const [status, signal] = await once(program, 'exit').catch(({ message }) => {
    console.error(message)
    return [1]
  })
  isShortOfMemory ||= ['SIGKILL', 'SIGABRT'].includes(signal)
  for (const signal of signals) process.off(signal, giveUp)
  return status
}

function refuseOldNode() {
  const { engines } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  const oldest = engines.node.replace('>=', '')
  const isOlder = process.versions.node.localeCompare(oldest, 'en', { numeric: true }) < 0
  if (isOlder) stop(`Zantivo necesita Node ${oldest} o posterior; este es ${process.version}.`)
}

function stop(message) {
  console.error(message)
  process.exit(1)
}
