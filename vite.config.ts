/** Builds the site: every page under `apps` into `dist`, at the address that its folder and name give. */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, gzip } from 'node:zlib'
import tailwindcss from '@tailwindcss/vite'
import { defineConfig, type Plugin, type Rolldown } from 'vite'
import { pages } from './apps/pages.ts'
import { onlyUsedIcons } from './scripts/icon-font.ts'
import { publicPages } from './scripts/public-pages.ts'

const apps = join(import.meta.dirname, 'apps')

export default defineConfig({
  root: apps,
  plugins: [
    onlyUsedIcons(),
    // whole at first, so that the next one still finds together what belongs together
    tailwindcss({ optimize: false }),
    readableWithoutMixing(),
    noPageScans(),
    onlyLatinLetters(),
    publicPages(),
    tellTooOld(),
    pageVersion(),
    compressedCopies(),
  ],
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    // many a till is an iPad that gets no newer system
    target: ['chrome111', 'firefox114', 'safari16.3'],
    // an error on a handset names its line in the sources
    sourcemap: true,
    rolldownOptions: {
      input: Object.fromEntries(pages.map(page => [page, join(apps, `${page}.html`)])),
      // a page's main script is loaded with its version, so no other script may import from it
      preserveEntrySignatures: 'strict',
      output: {
        entryFileNames: entry => `${entry.name.replace(/\/index$/, '')}/main.js`,
        // named after all its pages, it would bring a kilobyte of names
        chunkFileNames: ({ name }) => `assets/${name.startsWith('shared~') ? 'shared' : '[name]'}-[hash].js`,
        // what several pages share comes in few files: a handset at the far end of the terrace waits for each. Larger
        // ones would bring it what only the back office needs.
        codeSplitting: {
          groups: [
            { name: 'styles', test: /\.css$/, minShareCount: 2, entriesAware: true, priority: 2 },
            { name: forGuests, debugName: 'guests', minShareCount: 2, priority: 1 },
            { name: forOneGuestPage, debugName: 'guest page', minShareCount: 2, priority: 0.5 },
            // what a group's modules import comes along: the offices need these without the pages for orders
            {
              name: 'services',
              test: /domain\/(delivery|service-pauses|web-buttons)/,
              minShareCount: 2,
              priority: 0.45,
            },
            { name: 'addresses', test: /shared\/addresses\//, minShareCount: 2, priority: 0.45 },
            { name: forOrders, debugName: 'orders', minShareCount: 2, priority: 0.4 },
            { name: 'club', test: /apps\/shared\/club\//, minShareCount: 2, priority: 0.4 },
            { name: forSheets, debugName: 'sheets', minShareCount: 2, priority: 0.3 },
            // small, they would be merged into what only the dining room needs
            { name: 'sign-in', test: /apps\/shared\/sign-in\//, minShareCount: 2, priority: 0.2 },
            // only the offices sort lists by hand, and the library is larger than all else that staff pages share
            { name: 'sorting', test: /sortable/, minShareCount: 2, priority: 0.2 },
            {
              name: 'shared',
              // an app's own code would take along what it needs itself, to all pages that share something with it
              test: /apps\/shared|domain|node_modules/,
              // what only two share is no reason for either to load a file that belongs to others
              minShareCount: 3,
              entriesAware: true,
              entriesAwareMergeThreshold: 4_000,
            },
          ],
        },
      },
    },
  },
})

/**
 * Guests open their pages once, on any network: what several of these share comes in one file, and what one of them
 * shares with the staff in another, each without anything that only the others use. What a page loads later is in none.
 */
function forGuests(id: string, modules: Modules) {
  return guestPagesWith(id, modules, /apps\/customer-app\/(main|sheets)\.ts/).length > 1 ? 'guests' : null
}

function forOneGuestPage(id: string, modules: Modules) {
  const [page] = guestPagesWith(id, modules)
  // the staff's pages need only what is not the diners' own
  return page === 'diners' && !id.includes('apps/customer-app/') ? 'common' : page
}

/** What opens over the diners' menu comes in few files too, without what only the staff needs. */
function forSheets(id: string, modules: Modules) {
  if (!isUsedBy(/apps\/customer-app\/sheets\.ts/, id, modules)) return null
  return id.includes('apps/customer-app/') ? 'dishes' : 'lists'
}

function guestPagesWith(id: string, modules: Modules, diners = /apps\/customer-app\/main\.ts/) {
  const pages = {
    bookings: /apps\/reservar\//,
    invoice: /apps\/factura\//,
    diners,
  }
  return Object.entries(pages).flatMap(([name, page]) => (isUsedBy(page, id, modules) ? name : []))
}

/** What the two pages for online orders are made of, without the club that some guests open. */
function forOrders(id: string, modules: Modules) {
  const isTheirs = /apps\/pedir-online\/(?!address|house-number)|domain\/web-orders/.test(id)
  return isTheirs && isUsedBy(/apps\/(llevar|domicilio)\//, id, modules) ? 'orders' : null
}

interface Modules {
  getModuleInfo(id: string): Rolldown.ModuleInfo | null
}

function isUsedBy(pages: RegExp, id: string, modules: Modules) {
  const seen = new Set<string>()
  const leadsThere = (module: string): boolean => {
    if (seen.has(module)) return false
    seen.add(module)
    return pages.test(module) || Boolean(modules.getModuleInfo(module)?.importers.some(leadsThere))
  }
  return leadsThere(id)
}

/**
 * Takes out of the theme the rules by which the page looks for open dialogs: at every change the browser would search
 * all of it again, which takes longer than to draw the change. `modal.ts` does what they were for. A rule for links in articles
 * looks at the classes of all that is around them: with it, whatever gets another class is styled anew with all it holds.
 */
function noPageScans(): Plugin {
  return {
    name: 'no-page-scans',
    enforce: 'pre',
    transform: (code, id) =>
      id.endsWith('.css')
        ? code.replace(/(:root:has\([^{}]*\)|\.prose :where\(a\.btn[^{}]*)\s*\{[^{}]*\}/g, '')
        : null,
  }
}

/**
 * Safari before 16.2 mixes no colours and would take the first one whole: on a ground with a touch of red all of it would be
 * red, and red words on it gone. There a ground gets the colour of which it has the most.
 */
function readableWithoutMixing(): Plugin {
  const mixed =
    /(background(?:-color)?|--btn-bg|--tw-gradient-from): [^;]+;(\s*}?\s*@supports \(color: color-mix\(in lab, red, red\)\) {\s*(?:[^{};]+{\s*)?\1: color-mix\(\s*in \w+,[^;%]+ [1-4]?\d%,\s*([^;]+)\);)/g
  return {
    name: 'readable-without-mixing',
    transform: (code, id) => (id.endsWith('.css') ? code.replace(mixed, '$1: $3;$2') : null),
  }
}

/**
 * A single arrow or tick would bring the font's part for signs, which is twice as large as all its letters. The device has its
 * own for those, and for names in other alphabets.
 */
function onlyLatinLetters(): Plugin {
  return {
    name: 'only-latin-letters',
    enforce: 'pre',
    transform: (code, id) =>
      id.endsWith('.css')
        ? code.replace(/@font-face\s*\{[^{}]*inter-(extra|cyrillic|greek|vietnamese)[^{}]*\}/g, '')
        : null,
  }
}

/**
 * A browser that does not know the height of a phone's screen (Safari before 15.4, Chrome before 108) lacks much else: the page
 * may stay empty. Then it says so without any script.
 */
function tellTooOld(): Plugin {
  const look = 'margin:0;padding:1rem;background:#b42323;color:#fff;font:600 1.125rem/1.4 sans-serif'
  return {
    name: 'tell-too-old',
    transformIndexHtml: () => [
      {
        tag: 'style',
        children: `.too-old{${look}}@supports (height:100dvh){.too-old{display:none}}`,
        injectTo: 'head',
      },
      {
        tag: 'p',
        attrs: { class: 'too-old' },
        children:
          'Este navegador es demasiado antiguo para esta página. Actualiza el dispositivo, o ábrela en otro más nuevo.',
        injectTo: 'body-prepend',
      },
    ],
  }
}

/** Loads each page's main script as `main.js?v=<version>`: open pages see by it that a new version is out. */
function pageVersion(): Plugin {
  return {
    name: 'page-version',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { chunk }) {
        const version = createHash('sha256')
          .update(html)
          .update(chunk?.code ?? '')
          .digest('hex')
          .slice(0, 10)
        return html.replace(/(src="[^"]*\/main\.js)"/, `$1?v=${version}"`)
      },
    },
  }
}

/** Puts `.br` and `.gz` beside every text file, so that the server never compresses while people wait. */
function compressedCopies(): Plugin {
  return {
    name: 'compressed-copies',
    apply: 'build',
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const compress = async ([fileName, file]: [string, Rolldown.OutputAsset | Rolldown.OutputChunk]) => {
          if (!/\.(m?js|css|html|svg|json)$/.test(fileName)) return
          const content = Buffer.from(file.type === 'chunk' ? file.code : file.source)
          if (content.length < 1024) return
          const [br, gz] = await Promise.all([promisify(brotliCompress)(content), promisify(gzip)(content)])
          this.emitFile({ type: 'asset', fileName: `${fileName}.br`, source: br })
          this.emitFile({ type: 'asset', fileName: `${fileName}.gz`, source: gz })
        }
        // on as many processors as there are: this is half of the build
        await Promise.all(Object.entries(bundle).map(compress))
      },
    },
  }
}
