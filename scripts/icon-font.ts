/**
 * Cuts the icon font down to the icons that the sources name: it is a twentieth of the whole, and the first load waits for it.
 * Guests' pages have a font of their own, `guests.css`: they name half of them.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Blob, Face, Font, shape, Buffer as Text } from 'harfbuzzjs'
import subsetFont from 'subset-font'
import type { Plugin } from 'vite'

const project = join(import.meta.dirname, '..')
const packageName = '@material-symbols/font-400'
const whole = join(project, 'node_modules', packageName)
const cut = join(project, 'node_modules/.cache/icon-font')
const file = 'material-symbols-outlined.woff2'

/** Icons are named in the pages, in the rules and in the data that a restaurant starts with. */
const sources = ['apps', 'domain', 'backend/schema', 'backend/demo']
const ofGuests = [
  ...['customer-app', 'pedir-online', 'llevar', 'domicilio'].map(app => `apps/${app}`),
  'apps/shared',
  'domain',
]

export function onlyUsedIcons(): Plugin {
  return {
    name: 'only-used-icons',
    async config(_, { command }) {
      const alias = (from: string, to: string) => ({ resolve: { alias: { [from]: to } } })
      if (command === 'serve') return alias(`${packageName}/guests.css`, join(whole, 'outlined.css'))
      mkdirSync(cut, { recursive: true })
      await cutTo(sources, 'outlined')
      await cutTo(ofGuests, 'guests')
      return alias(packageName, cut)
    },
  }
}

async function cutTo(folders: string[], name: string) {
  const own = `${name}.woff2`
  writeFileSync(join(cut, own), await withIcons(readFileSync(join(whole, file)), wordsInQuotes(folders)))
  writeFileSync(
    join(cut, `${name}.css`),
    readFileSync(join(whole, 'outlined.css'), 'utf8').replace(file, own),
  )
}

function wordsInQuotes(folders: string[]): Set<string> {
  const words = new Set<string>()
  for (const folder of folders)
    for (const source of readdirSync(join(project, folder), { recursive: true, encoding: 'utf8' }))
      if (/(?<!\.test)\.(ts|html|sql)$/.test(source))
        for (const [word] of readFileSync(join(project, folder, source), 'utf8').matchAll(
          /(?<=['"`>])[a-z0-9_]+(?=['"`<])/g,
        ))
          words.add(word)
  return words
}

const letters = 'abcdefghijklmnopqrstuvwxyz_0123456789'
/** Beside its name, each icon has a character of its own in this range. */
const characters = Array.from({ length: 0xf900 - 0xe000 }, (_, place) => String.fromCodePoint(0xe000 + place))

async function withIcons(font: Buffer, names: Set<string>): Promise<Buffer> {
  const open = await subsetFont(font, letters + characters.join(''), { targetFormat: 'truetype' })
  const shaper = new Font(new Face(new Blob(open)))
  /** The sign that a text becomes; none when it stays several. */
  const signOf = (text: string) => {
    const given = new Text()
    given.addText(text)
    given.guessSegmentProperties()
    shape(shaper, given)
    const signs = given.getGlyphInfos()
    return signs.length === 1 ? signs[0].codepoint : undefined
  }
  const wanted = new Set([...names].map(signOf))
  const kept = characters.filter(character => wanted.has(signOf(character)))
  return subsetFont(font, letters + kept.join(''), { targetFormat: 'woff2', noLayoutClosure: true })
}
