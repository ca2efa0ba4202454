/** Ways of paying have a view of their own. */
import { html } from 'lit-html'

export const paymentsTab = () => html`
  <section class="card items-start gap-4 bg-base-100 p-5">
    <div>
      <h2 class="text-lg font-semibold">Métodos de pago</h2>
      <p class="opacity-75">Esta seccion se ha movido a Pagos y Terminales en el menu lateral.</p>
    </div>
    <a class="btn btn-primary" href="#payments">Ir a Pagos y Terminales</a>
  </section>`
