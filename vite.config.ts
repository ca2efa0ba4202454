/** Builds the site: every page under `apps` into `dist`, at the address that its folder and name give. */
import { createHash } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import tailwindcss from '@tailwindcss/vite'
import { defineConfig, type Plugin, type Rolldown } from 'vite'
import { onlyUsedIcons } from './scripts/icon-font.ts'

const apps = join(import.meta.dirname, 'apps')

/** `waiter-panel/index`, `admin-panel/login`, … */
const pages = readdirSync(apps, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.html'))
  .map(file => file.replaceAll('\\', '/').replace(/\.html$/, ''))

export default defineConfig({
  root: apps,
  plugins: [onlyUsedIcons(), tailwindcss(), noPageScans(), pageVersion(), compressedCopies()],
  build: {
    outDir: '../dist',
    emptyOutDir: true,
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
            { name: forDiners, debugName: 'diners', minShareCount: 2, priority: 0.5 },
            // what a group's modules import comes along: the offices need these without the pages for orders
            {
              name: 'addresses',
              test: /shared\/addresses\/|domain\/(delivery|service-pauses|web-buttons)/,
              minShareCount: 2,
              priority: 0.45,
            },
            { name: forOrders, debugName: 'orders', minShareCount: 2, priority: 0.4 },
            { name: 'club', test: /apps\/shared\/club\//, minShareCount: 2, priority: 0.4 },
            { name: 'shared', minShareCount: 2, entriesAware: true, entriesAwareMergeThreshold: 4_000 },
          ],
        },
      },
    },
  },
})

/**
 * Guests open their pages once, on any network: what these share with other pages comes in one file of its own, without
 * anything that only the others use.
 */
function forGuests(id: string, modules: Modules) {
  return isUsedBy(/apps\/(reservar|factura)\//, id, modules) ? 'guests' : null
}

/** The same for the larger page that diners open at the table. What it loads later is none of it. */
function forDiners(id: string, modules: Modules) {
  return isUsedBy(/apps\/customer-app\/main\.ts/, id, modules) ? 'diners' : null
}

/** What the two pages for online orders are made of, without the club that some guests open. */
function forOrders(id: string, modules: Modules) {
  const isTheirs = /apps\/pedir-online\/|domain\/web-orders/.test(id)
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
 * all of it again, which takes longer than to draw the change. `modal.ts` does what they were for.
 */
function noPageScans(): Plugin {
  return {
    name: 'no-page-scans',
    enforce: 'pre',
    transform: (code, id) =>
      id.endsWith('.css') ? code.replace(/:root:has\([^{}]*\)\s*\{[^{}]*\}/g, '') : null,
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
      handler(_options, bundle) {
        for (const [fileName, file] of Object.entries(bundle)) {
          if (!/\.(m?js|css|html|svg|json)$/.test(fileName)) continue
          const content = Buffer.from(file.type === 'chunk' ? file.code : file.source)
          if (content.length < 1024) continue
          this.emitFile({ type: 'asset', fileName: `${fileName}.br`, source: brotliCompressSync(content) })
          this.emitFile({ type: 'asset', fileName: `${fileName}.gz`, source: gzipSync(content) })
        }
      },
    },
  }
}
