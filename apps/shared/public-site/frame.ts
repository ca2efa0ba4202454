/** The header and footer of every public page. The build writes them in, so that pages are whole without scripts. */

const logo = `<svg class="size-8" viewBox="0 0 48 48" aria-hidden="true"><rect width="48" height="48" rx="13" fill="#0f72d8"/><path d="M15 15h18L16.5 33H33" fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"/></svg>`

/**
 * The links to sections begin with `/#`, so they lead to the start page from any other page too.
 * On narrow screens the sections and the button for a new account are hidden, while the logo and
 * the sign-in link stay.
 */
const header = `
  <header class="sticky top-0 z-10 border-b border-base-300/70 bg-base-100/95">
    <div class="wide flex h-16 items-center gap-6">
      <a class="mr-auto flex min-h-11 items-center gap-2.5 font-display text-xl font-semibold" href="/">${logo} Zantivo</a>
      <nav class="hidden items-center gap-6 md:flex" aria-label="Secciones">
        <a class="py-3 hover:text-primary" href="/#sala">Sala</a>
        <a class="py-3 hover:text-primary" href="/#cocina">Cocina</a>
        <a class="py-3 hover:text-primary" href="/#caja">Caja</a>
        <a class="py-3 hover:text-primary" href="/articulos/">Guías</a>
      </nav>
      <div id="auth-nav-container" class="flex min-w-0 items-center gap-2">
        <a class="btn btn-ghost h-11 shrink px-3 text-base leading-tight" href="/admin-panel/login">Iniciar sesión</a>
        <a class="btn btn-neutral hidden h-11 text-base sm:inline-flex" href="/registro">Crea una cuenta</a>
      </div>
    </div>
  </header>`

/**
 * The button for cookie preferences starts out `hidden`: it stays out of sight until a script
 * takes that attribute away, so a page without scripts shows no button that does nothing.
 */
const footer = `
  <footer class="border-t border-base-300 bg-base-200">
    <div class="wide flex flex-col gap-x-8 gap-y-2 py-10 md:flex-row md:items-center">
      <p class="mr-auto font-display text-lg font-semibold">Zantivo</p>
      <nav class="flex flex-wrap gap-x-6" aria-label="Más páginas">
        <a class="py-3 hover:underline" href="/articulos/">Guías</a>
        <a class="py-3 hover:underline" href="/privacidad">Privacidad</a>
        <a class="py-3 hover:underline" href="/cookies">Cookies</a>
        <a class="py-3 hover:underline" href="/terminos">Términos</a>
        <a class="py-3 hover:underline" href="/eliminar-cuenta">Eliminar cuenta</a>
        <button type="button" class="cursor-pointer py-3 hover:underline" data-cookie-preferences hidden>Preferencias de cookies</button>
      </nav>
    </div>
  </footer>`

/** The page says itself where they belong. */
export const isPublic = (page: string) => page.includes('<!-- header -->')

/**
 * Each marker has to be spelled exactly so, and its first occurrence alone is replaced; a page
 * without markers comes back as it was. The frame is given as a replacement string, in which `$&`
 * or `$'` would have a special meaning: text with a dollar sign added to the header or footer
 * needs a replacer function instead.
 */
export const withFrame = (page: string) =>
  page.replace('<!-- header -->', header).replace('<!-- footer -->', footer)
