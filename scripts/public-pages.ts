/** Makes the public pages whole: their header and footer, and their styles, which the first answer brings along. */
import { readFileSync } from 'node:fs'
import type { Plugin, Rolldown } from 'vite'
import { isPublic, withFrame } from '../apps/shared/public-site/frame.ts'

export const publicPages = (): Plugin[] => [frame, stylesInside, noPreloading]

const frame: Plugin = {
  name: 'public-pages-frame',
  transformIndexHtml: { order: 'pre', handler: withFrame },
}

const stylesInside: Plugin = {
  name: 'public-pages-styles',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_options, bundle) {
      for (const page of Object.values(bundle))
        if (page.type === 'asset' && page.fileName.endsWith('.html'))
          page.source = withStyles(String(page.source), bundle)
    },
  },
}

function withStyles(page: string, bundle: Rolldown.OutputBundle) {
  if (!page.includes('id="auth-nav-container"')) return page
  return page.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, (link, file) => {
    const sheet = bundle[file]
    if (sheet?.type !== 'asset') return link
    const fonts = [...String(sheet.source).matchAll(/url\(([^)]+\.woff2)\)/g)].map(
      ([, font]) => `<link rel="preload" as="font" type="font/woff2" crossorigin href="${font}">`,
    )
    return `${fonts.join('')}<style>${sheet.source}</style>`
  })
}

/**
 * Vite's helps for old browsers, and for what is loaded later, lie in one file with what the guests' pages share, which these
 * have no use for. The support chat, which they load later, does without.
 */
const noPreloading: Plugin = {
  name: 'public-pages-preloading',
  apply: 'build',
  enforce: 'pre',
  resolveId(id, asking) {
    if (id === 'vite/modulepreload-polyfill' && asking && isPublic(readFileSync(asking, 'utf8')))
      return '\0nothing'
    return id.endsWith('vite/preload-helper.js') && asking?.includes('/support-chat/bubble')
      ? '\0plainly'
      : null
  },
  load: id => ({ '\0nothing': '', '\0plainly': 'export const __vitePreload = load => load()' })[id] ?? null,
}
