/** The door of every staff app. */
import { html } from 'lit-html'
import { startDrawing } from '../../shared/draw.ts'

startDrawing(() => html`<main class="p-8"><h1 class="text-2xl font-bold">Zantivo</h1></main>`)
