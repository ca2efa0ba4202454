/** Installs the packages when they are missing or older than the lock file. Needs nothing but Node. */
import { spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'

export const root = join(import.meta.dirname, '..')

export function run(command, args, options = {}) {
  // A caller's options are spread last, so they can replace the folder, the output or the shell.
  const done = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  })
  if (done.error) throw done.error
  // A command ended by a signal has a null status, which counts as failure 1.
  return done.status ?? 1
}

export function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  // 20.18 stops here, while 20.19 and 21.0 pass.
  if (major < 20 || (major === 20 && minor < 19))
    stop(`Zantivo necesita Node 20.19 o posterior; este es ${process.version}.`)
  const installed = join(root, 'node_modules/.package-lock.json')
  const lock = join(root, 'package-lock.json')
  // npm writes the hidden lock file when it installs, so its time stands for the last install; an
  // equal time counts as up to date.
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(lock).mtimeMs) return
  console.log('Instalando lo que falta…')
  if (run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']) !== 0)
    stop('No se ha podido instalar.')
}

export function stop(message) {
  console.error(message)
  process.exit(1)
}
