/*
 * Feeds database errors with Spanish texts to `asRequestError` and checks the answer made of each.
 * The translation has to rest on what no language changes: the code, the routine, the constraint's
 * name and the column in the first brackets of the detail.
 */
import { expect, test } from 'vitest'
import { asRequestError } from './errors.ts'

// The two cases of 23503 differ in those brackets: `(id, local_id)` starts with the row's own id,
// so it is still needed, while `(receta_id, local_id)` starts with the column of a choice that is
// gone.
test.each([
  [
    'a missing right',
    { code: '42501', routine: 'aclcheck_error', message: 'permiso denegado a la tabla pines' },
    { status: 403, message: 'No tienes permiso para hacer esto.' },
  ],
  [
    'what a function refuses',
    { code: '42501', routine: 'exec_stmt_raise', message: 'Esta conversación es de otro restaurante.' },
    { status: 403, message: 'Esta conversación es de otro restaurante.' },
  ],
  [
    'an amount out of its bounds, of which the row stays hidden',
    {
      code: '23514',
      routine: 'ExecConstraints',
      constraint_name: 'precio_mensual is possible',
      message: 'el nuevo registro para la relación «planes» viola la restricción «check»',
      detail: 'La fila que falla contiene (Básico, 1e30, secreto).',
    },
    {
      message: 'El valor de «precio mensual» no es posible. Revísalo.',
      details: expect.not.stringContaining('secreto'),
    },
  ],
  [
    'a missing value, of which the row stays hidden',
    { code: '23502', routine: 'ExecConstraints', detail: 'La fila que falla contiene (null, secreto).' },
    { details: null },
  ],
  [
    'a choice that is gone',
    {
      code: '23503',
      detail: 'La llave (receta_id, local_id)=(1, 2) no está presente en la tabla «recetas».',
    },
    { status: 409, message: expect.stringContaining('ya no existe') },
  ],
  [
    'something that others need',
    {
      code: '23503',
      detail: 'La llave (id, local_id)=(1, 2) todavía es referida desde la tabla «escandallos».',
    },
    { status: 409, message: expect.stringContaining('todavía se usa') },
  ],
])('a database that speaks Spanish is understood: %s', (_, told, answer) => {
  // Only the fields named in a case are compared, so most leave the code or the details open.
  expect(asRequestError(told)).toMatchObject(answer)
})
