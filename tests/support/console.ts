/** The console of those who run the service, as one of its operators sees it. The service needs `settings: { OPERATORS: operator }`. */
import type { Browser } from 'playwright-core'
import type { Service } from '../../backend/server/server.ts'
import { sizes } from './browser.ts'
import { newAccount, password } from './office.ts'

export const operator = 'operadora@zantivo.test'

/** On one of its views, such as `comerciales`. */
export async function openConsole(
  { service, browser }: { service: Service; browser: Browser },
  view: string,
  { size = 'office' as keyof typeof sizes } = {},
) {
  await newAccount(service, operator)
  const context = await browser.newContext({ viewport: sizes[size] })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(`${service.url}/superadmin-panel/login#${view}`)
  await page.getByLabel('Email').fill(operator)
  await page.getByLabel('Contraseña').fill(password)
  await page.getByRole('button', { name: 'Entrar al Panel' }).click()
  await page.waitForURL(`**/superadmin-panel/#${view}`)
  return page
}
