/*
 * Checks which panel a set of roles starts in and which ones a role may open, both as tables of
 * role names and expected results.
 */
import { expect, test } from 'vitest'
import { firstPanel, panelsFor } from './panels.ts'

// Several roles are split at the space: with 'Cajero Repartidor' the rider's panel wins, as
// `firstPanel` asks for that role earlier.
test.each([
  ['Manager', 'admin-panel', 'waiter-panel'],
  ['Camarero', 'waiter-panel', 'waiter-panel'],
  ['Camarero Cocina', 'kitchen-panel', 'waiter-panel'],
  ['Cajero Repartidor', 'rider-panel', 'rider-panel'],
  ['Camarero Cajero', 'cashier-panel', 'waiter-panel'],
  ['', 'admin-panel', 'admin-panel'],
])('%s starts in %s, on a phone in %s', (roles, atDesk, onPhone) => {
  expect(firstPanel(roles.split(' '), false)).toBe(atDesk)
  expect(firstPanel(roles.split(' '), true)).toBe(onPhone)
})

// Labels are compared in the order of `panels`.
test.each([
  [
    'Manager',
    ['Panel Admin', 'Ventas en vivo', 'Comandero', 'Cocina KDS', 'Compras y costes', 'Caja', 'Repartos'],
  ],
  ['Cajero', ['Comandero', 'Caja']],
  ['Cocina', ['Cocina KDS', 'Compras y costes']],
  ['Jardinero', []],
])('%s may open %j', (role, labels) => {
  expect(panelsFor([role]).map(panel => panel.label)).toEqual(labels)
})
