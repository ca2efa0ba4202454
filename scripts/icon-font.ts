/** Cuts the icon font down to the icons that the sources name: it is a twentieth of the whole, and the first load waits for it. */
import { cpSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Blob, Face, Font, shape, Buffer as Text } from 'harfbuzzjs'
import subsetFont from 'subset-font'
import type { Plugin } from 'vite'

const project = join(import.meta.dirname, '..')
const packageName = '@material-symbols/font-400'
const whole = join(project, 'node_modules', packageName)
const cut = join(project, 'node_modules/.cache/icon-font')
const file = 'material-symbols-outlined.woff2'

export function onlyUsedIcons(): Plugin {
  return {
    name: 'only-used-icons',
    apply: 'build',
    async config() {
      mkdirSync(cut, { recursive: true })
      cpSync(join(whole, 'outlined.css'), join(cut, 'outlined.css'))
      writeFileSync(join(cut, file), await withIcons(readFileSync(join(whole, file)), wordsInQuotes()))
      return { resolve: { alias: { [packageName]: cut } } }
    },
  }
}

/** Icons are named in the pages, in the rules and in the data that a restaurant starts with. */
function wordsInQuotes(): Set<string> {
  const words = new Set<string>()
  for (const folder of ['apps', 'domain', 'backend/schema', 'backend/demo'])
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
