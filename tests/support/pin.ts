/** The way of an employee into the staff apps, on a device that is new to the restaurant. */
import type { Page } from 'playwright-core'

export async function enterPin(page: Page, login: string, pin: string) {
  await page.goto(login)
  await page.getByText('Acceso de empleados (PIN)').click()
  await page.getByText('Introduce tu PIN de empleado').waitFor()
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click()
}
