/** Installing and updating as a technician does it: in a folder of its own, with npm, and with whatever happens on the way. */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { cp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { freshData } from './support/service.ts'

const ours = process.cwd()
const place = mkdtempSync(join(tmpdir(), 'zantivo-'))
const running = new Set<ChildProcess>()
const folders = [place]
// A negative pid addresses the whole process group, so npm's children end as well. The processes
// go first, so that none still writes into a folder being deleted.
afterAll(async () => {
  for (const { pid } of running) if (pid) process.kill(-pid, 'SIGKILL')
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
})

/** Two pages say as much as all of them, and are built sooner. */
const fewPages = ['registro', 'confirmar-reserva']
const pagesFile = (pages: string[]) => `export const pages = ${JSON.stringify(pages)}\n`

/** Unpacks this version, over whatever is there. */
async function unpack(name: string) {
  const folder = join(place, name)
  const parts = 'apps backend domain scripts package.json package-lock.json vite.config.ts'.split(' ')
  // Copying merges into an existing folder: files of the same name are replaced, but others stay.
  // The update test depends on these leftovers.
  for (const part of parts) await cp(join(ours, part), join(folder, part), { recursive: true })
  writeFileSync(join(folder, 'apps/pages.ts'), pagesFile(fewPages))
  return folder
}

/** The packages of this checkout, without taking room for them. */
async function withPackages(folder: string) {
  // With '-al' `cp` makes hard links, which is quick and takes hardly any room. Links cannot cross
  // file systems, so a full copy follows if that fails.
  const copy = async (how: string) => {
    const [status] = await once(spawn('cp', [how, join(ours, 'node_modules'), folder]), 'exit')
    return status === 0
  }
  if (!(await copy('-al'))) await copy('-a')
  return folder
}

/** The folder of an empty database that this version has made already. */
async function readyData() {
  const folder = await freshData()
  folders.push(folder)
  return folder
}

function start(folder: string, settings: Record<string, string>) {
  // Port 0 lets the system choose a free one, so services can run side by side. `detached` makes
  // npm the leader of its own process group, which the kills by negative pid need. The given
  // settings come last and win over the defaults.
  const service = spawn('npm', ['start'], {
    cwd: folder,
    env: { ...process.env, PORT: '0', DEMO: '0', NODE_ENV: '', ...settings },
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: true,
  })
  running.add(service)
  let said = ''
  const ended = once(service, 'exit').then(([code]) => {
    running.delete(service)
    return code
  })
  const runs = new Promise<string>((resolve, reject) => {
    for (const stream of [service.stdout, service.stderr])
      stream.on('data', text => {
        // Output arrives in arbitrary pieces, so the search goes over everything said so far, and
        // the `s` flag lets it span lines. Later matches do no harm, as a promise settles once.
        said += text
        const [, url] = /en marcha.*?(http:\/\/\S+)/s.exec(said) ?? []
        if (url) resolve(url)
      })
    // A process that ends before naming its address fails with its whole output as the message;
    // after that point this has no effect.
    void ended.then(() => reject(new Error(said)))
  })
  // Keeps Node from reporting an unhandled rejection for a service nobody waits for, such as the
  // one killed on purpose. Whoever awaits `runs` still gets the error.
  runs.catch(() => {})
  return {
    runs,
    said: () => said,
    statusOf: async (path: string) => (await fetch((await runs) + path)).status,
    async stop() {
      service.kill('SIGTERM')
      return ended
    },
    async kill() {
      // Ends the whole group at once and without warning, unlike `stop`, which signals npm and
      // answers its exit code.
      process.kill(-(service.pid as number), 'SIGKILL')
      await ended
    },
  }
}

// side by side: most of their time goes into building and starting
test.concurrent('of several processes that start in a fresh folder, one installs and builds for all of them', async () => {
  const folder = await unpack('fresh')
  // This folder does not exist yet, so the first service starts without a database, while the
  // other two get prepared ones.
  const fresh = join(place, 'data')
  const services = [fresh, await readyData(), await readyData()].map(DATA_DIR =>
    start(folder, { DATA_DIR, NODE_ENV: 'production' }),
  )
  for (const { statusOf } of services) expect(await statusOf('/registro')).toBe(200)
  // The outputs are searched together, so each word may occur once among all three; a second
  // install or build would add an entry. Sorting makes it irrelevant which came first.
  const said = services.map(service => service.said()).join()
  // one may install, and another build
  expect(said.match(/Instalando|Preparando/g)?.sort()).toEqual(['Instalando', 'Preparando'])

  expect(await Promise.all(services.map(({ stop }) => stop()))).toEqual([0, 0, 0])
  expect(readdirSync(fresh)).toEqual(['postgres'])
}, 400_000)

test.concurrent('a start that is killed while it builds leaves nothing half done, and a missing page is made again', async () => {
  const folder = await withPackages(await unpack('killed'))
  const DATA_DIR = await readyData()
  const killed = start(folder, { DATA_DIR })
  // A script file inside '.making' shows that the build is under way. The poll looks every 5 ms so
  // as not to miss that stretch.
  const isBuilding = () =>
    existsSync(join(folder, '.making')) &&
    readdirSync(join(folder, '.making'), { recursive: true, encoding: 'utf8' }).some(file =>
      file.endsWith('.js'),
    )
  await expect.poll(isBuilding, { interval: 5, timeout: 100_000 }).toBe(true)
  await killed.kill()

  // The first round starts after the kill, the second after a built script was deleted. In both
  // the page and its script must be served again.
  for (let time = 0; time < 2; time++) {
    const next = start(folder, { DATA_DIR })
    expect(await next.statusOf('/registro')).toBe(200)
    expect(await next.statusOf('/registro/main.js')).toBe(200)
    await next.stop()
    rmSync(join(folder, 'dist/registro/main.js'))
  }
}, 400_000)

test.concurrent('a version that is unpacked over another one starts as itself, newer or older', async () => {
  const folder = await withPackages(await unpack('updated'))
  const DATA_DIR = await readyData()
  const older = start(folder, { DATA_DIR })
  expect(await older.statusOf('/newer/')).toBe(404)
  await older.stop()

  const write = (file: string, text: string) => writeFileSync(join(folder, file), text)
  const lists = readFileSync(join(folder, 'backend/schema/files.ts'), 'utf8')
  const last = readdirSync(join(folder, 'backend/schema/changes')).filter(file =>
    file.endsWith('.sql'),
  ).length
  // The number follows the existing changes: with 7 of them this is 'changes/008_newer.sql'.
  const change = `changes/${String(last + 1).padStart(3, '0')}_newer.sql`
  write('backend/schema/menu/newer.sql', 'create table public.newer (id integer);')
  write(`backend/schema/${change}`, 'create table public.newer (id integer);')
  // Both new entries are put in front of the closing bracket that ends the file, so they come last
  // in its final list.
  write('backend/schema/files.ts', lists.replace(/\n\]\s*$/, `\n  'menu/newer.sql',\n  '${change}',\n]\n`))
  cpSync(join(folder, 'apps/waiter-panel'), join(folder, 'apps/newer'), { recursive: true })
  write('apps/newer/main.ts', `import { newer } from '../shared/newer.ts'\nconsole.log(newer)\n`)
  write('apps/shared/newer.ts', 'export const newer = 1\n')
  write('apps/pages.ts', pagesFile([...fewPages, 'newer/index']))
  const newer = start(folder, { DATA_DIR })
  expect(await newer.statusOf('/newer/')).toBe(200)
  await newer.stop()

  // Puts back the older list of files and pages but leaves what was added beside them, such as
  // 'menu/newer.sql'.
  await unpack('updated')
  // the older version never had it like this
  write('apps/shared/newer.ts', '')
  rmSync(join(DATA_DIR, 'postgres'), { recursive: true })
  // The rename works only if the newer start has set the earlier database aside under this name;
  // the older version then goes on with it.
  renameSync(join(DATA_DIR, `earlier/before-${last + 1}`), join(DATA_DIR, 'postgres'))
  const again = start(folder, { DATA_DIR })
  expect(await again.statusOf('/newer/')).toBe(404)
  // The leftover schema file must be named in the output, while the page of the newer version is
  // no longer served.
  expect(again.said()).toContain('menu/newer.sql')
  await again.stop()
}, 400_000)
