/*
 * Books tables straight in the database and asks the confirmation function to mail their guests,
 * collecting the mails in a list. The last count covers the whole test: after the first booking,
 * the blank address, the pending booking and the callers without access must add nothing to it.
 */
import { expect, test } from 'vitest'
import { aRestaurant, nobody, staff } from '../../tests/support/callers.ts'
import { service, startService } from '../../tests/support/site.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from '../server/database/index.ts'
import sendReservationConfirmation from './send-reservation-confirmation.ts'

startService()

test('a guest hears of a confirmed booking, from its own restaurant only', async () => {
  const { ground } = service
  const restaurant = await aRestaurant(ground.db)
  const sent: Mail[] = []
  const mail = { isKept: false, send: async (one: Mail) => void sent.push(one) }
  const send = (reserva_id: string, caller: Caller) =>
    sendReservationConfirmation({ reserva_id }, caller, { ...ground, mail })
  const book = async (estado: string, email: string) => {
    const [{ id }] = await ground.db.withAllRights(query =>
      query<{ id: string }>(
        `insert into reservas (local_id, estado, email_cliente, fecha, hora, pax)
        values ($1::text::uuid, $2, $3, '2027-01-30', '21:30', 6) returning id`,
        [restaurant, estado, email],
      ),
    )
    return id
  }
  // The name carries a link on purpose. Below, both the text and the sender's face must show plain
  // Casa Paca, so that a restaurant's name cannot put a link into a guest's mail.
  await ground.db.withAllRights(query =>
    query(`update locales set nombre = 'Casa Paca https://gana.example'`),
  )
  const cashier = await staff(ground.db, restaurant, 'Cajero')
  const booked = await book('confirmada', 'ana@casa.es')

  // there is no mail server: nothing has reached the guest
  expect(await send(booked, cashier)).toEqual({ success: false, email: 'ana@casa.es' })
  expect(sent[0].to).toBe('ana@casa.es')
  expect(sent[0].text).toContain('Casa Paca está reservada para el sábado, 30 de enero a las 21:30')
  expect(sent[0].face).toMatchObject({ name: 'Casa Paca' })
  // The line break after the 64 characters matters: nothing may cling to the token, or the link
  // would not open the booking.
  expect(sent[0].text).toMatch(/\/confirmar-reserva\?token=\w{64}\n/)

  expect(await send(await book('confirmada', ''), cashier)).toEqual({ skipped: true })
  await expect(send(await book('pendiente', 'eva@casa.es'), cashier)).rejects.toThrow('No hay ninguna')
  await expect(send(booked, nobody)).rejects.toThrow()
  const stranger = await staff(ground.db, await aRestaurant(ground.db), 'Cajero')
  // The same booking worked for the first cashier, so it is the restaurant of the caller that
  // makes the difference here.
  await expect(send(booked, stranger)).rejects.toThrow('No hay ninguna')
  expect(sent).toHaveLength(1)
})
