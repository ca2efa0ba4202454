/** An operator sees which restaurant needs a call and why, and leads a new one through the pipeline. */
import { expect, test } from 'vitest'
import { openConsole, operator } from '../support/console.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

// Neither test puts in a restaurant or a deal by hand, so the names below and the card already in
// the stage "Demo" come from this demo setting.
startSite({ demo: 'others', settings: { OPERATORS: operator } })

test('whoever drifts away comes first, with the reasons and with what was done there last', async () => {
  const page = await openConsole({ service, browser }, 'health')
  const rows = page.getByRole('row')
  await rows.filter({ hasText: 'Brasería Don Simón' }).getByText('nunca').waitFor()
  // Row 0 is the heading of the table, so row 1 is the first restaurant. innerText reads once
  // without retrying, which is why the wait for "nunca" stands before it.
  expect(await rows.nth(1).innerText()).toContain('🔴 Crítico')

  await page.getByRole('button', { name: '🟠 En riesgo' }).click()
  // The critical rows must be gone before the next click, or it could hit a table that is still
  // being redrawn.
  await rows.filter({ hasText: '🔴 Crítico' }).first().waitFor({ state: 'detached' })
  await rows.getByRole('button', { name: 'Sushi Nami' }).click()
  await page.getByText('Lleva 8 días sin actividad').waitFor()
  await page.getByRole('button', { name: 'Ver timeline completa' }).click()
  await page.getByRole('dialog').getByText('Cierre de caja').first().waitFor()
  await page.keyboard.press('Escape')
  // Escape may close the timeline only; the reasons beneath it have to be there still.
  await page.getByText('Razones del score').waitFor()
})

test('a deal is made, noted, dragged on, and moved with the keys', async () => {
  const page = await openConsole({ service, browser }, 'pipeline')
  const stage = (name: string) => page.getByRole('region', { name, exact: true })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const told = (words: string) => page.getByText(words, { exact: true }).waitFor()

  await button('+ Nuevo Deal').click()
  // The markup in the name has to come out as plain text on the card, in the button and in the
  // filters below.
  await page.getByLabel('Nombre cuenta').fill('Casa <b>Paca</b>')
  await page.getByLabel('MRR €/mes').fill('1500')
  await page.getByLabel('Email').fill('Paca@Casa-Paca.test')
  await button('Crear Deal').click()
  await told('Deal creado ✓')
  const card = stage('Nuevo').getByRole('article').filter({ hasText: 'Casa <b>Paca</b>' })
  await card.getByText('1500€/mes').waitFor()

  // The card is dropped on another card, not on the empty part of the stage, so "Demo" must
  // already hold a deal.
  await card.dragTo(stage('Demo').getByRole('article').first())
  await told('Movido a "Demo" ✓')
  // Without exact, the name matches as a part, so "Mover Casa" finds the button although the name
  // goes on with the markup.
  await stage('Demo').getByRole('button', { name: 'Mover Casa' }).press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Ganado' }).press('Enter')
  await told('Movido a "Ganado" ✓')

  await stage('Ganado').getByRole('button', { name: 'Casa <b>Paca</b>', exact: true }).click()
  // The field is still empty, so this press is refused and must leave no entry in the history.
  await button('📞 Llamada').click()
  await told('Escribe algo primero')
  await page.getByLabel('Añadir nota o actividad').fill('Empieza en marzo')
  await button('📞 Llamada').click()
  await page
    .getByRole('listitem')
    .filter({ hasText: 'Llamada registrada' })
    .getByText('Empieza en marzo')
    .waitFor()
  // Four steps succeeded: the creation, the two moves and the call with its note. The refused call
  // would make it five.
  expect(await page.getByRole('dialog').getByRole('listitem').allInnerTexts()).toHaveLength(4)
  // The address was typed with capitals and is stored in small letters.
  expect(await sql(`select contacto_email from crm_deals where valor_mrr = 1500`)).toEqual([
    { contacto_email: 'paca@casa-paca.test' },
  ])
})
