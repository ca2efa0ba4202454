/** Recipes of the dishes, who supplies their ingredients, and what is made in advance. */
import type { Query } from '../server/database/index.ts'
import { type Component, components } from './components.ts'
import { dishRecipes } from './dish-recipes.ts'
import { productId } from './menu.ts'
import { pantry, type Supplier, suppliers } from './pantry.ts'
import { addPurchases } from './purchases.ts'
import { recipeBook } from './recipe-book.ts'
import { restaurantId as local_id } from './restaurant.ts'
import { add, idOf } from './rows.ts'

/**
 * purchases.ts makes the same id from the same kind and name; changing the kind here alone would
 * cut order lines off from their ingredients.
 */
const ingredient = (name: string) => idOf('ingredient', name)
const component = (name: string) => idOf('component', name)
const recipe = (name: string) => idOf('recipe', name)

/**
 * Runs after `addMenu`, since the dishes' recipes are written onto products that must already
 * exist. Inside, suppliers come before the ingredients that name them, and ingredients before
 * everything that uses them.
 */
export async function addRecipes(query: Query, now: number) {
  await add(
    query,
    'proveedores',
    Object.entries<Supplier>(suppliers).map(([nombre, supplier]) => ({
      id: idOf('supplier', nombre),
      local_id,
      nombre,
      contacto_nombre: supplier.contacto,
      telefono: supplier.telefono,
      email: supplier.email,
      dias_reparto: supplier.reparto.split(' '),
      notas: supplier.notas ?? null,
    })),
  )
  // A missing `merma` means no loss and is stored as 0; a missing stock or usual amount is unknown
  // and stays null.
  await add(
    query,
    'ingredientes',
    pantry.map(({ nombre, supplier, categoria, unidad, precio, merma, pide, hay, minimo }) => ({
      id: ingredient(nombre),
      local_id,
      nombre,
      categoria,
      coste_unidad: precio,
      unidad_medida: unidad,
      merma_pct: merma ?? 0,
      proveedor_id: idOf('supplier', supplier),
      es_recurrente: pide !== undefined,
      cantidad_habitual: pide ?? null,
      stock_actual: hay ?? null,
      stock_minimo: minimo ?? null,
    })),
  )
  // Components come before the dishes that contain them. Purchases need just the ingredients and
  // suppliers.
  await addComponents(query)
  await addDishes(query)
  await addBook(query)
  await addPurchases(query, now)
}

async function addComponents(query: Query) {
  const made = Object.entries<Component>(components)
  // `sale` is a pair: the amount that one batch gives, and its unit.
  await add(
    query,
    'recetas_componente',
    made.map(([nombre, { categoria, sale, minutos, pasos, notas }]) => ({
      id: component(nombre),
      local_id,
      nombre,
      categoria,
      rendimiento_cantidad: sale[0],
      rendimiento_unidad: sale[1],
      tiempo_prep_min: minutos,
      pasos: pasos.join('\n'),
      notas: notas ?? null,
    })),
  )
  // Everything in a component's `lleva` is taken for an ingredient, so a component cannot contain
  // another one.
  await add(
    query,
    'receta_ingredientes',
    made.flatMap(([name, { lleva }]) =>
      Object.entries(lleva).map(([used, cantidad_necesaria]) => ({
        id: idOf('component line', `${name} ${used}`),
        receta_id: component(name),
        ingrediente_id: ingredient(used),
        cantidad_necesaria,
      })),
    ),
  )
}

async function addDishes(query: Query) {
  const dishes = Object.entries(dishRecipes)
  // An update, because the products are already there; a card whose id matches no product changes
  // nothing and raises no error. `JSON.stringify` leaves out undefined fields, and the missing
  // keys are read back as null, so a dish without steps or notes has those columns cleared.
  // Servings default to 1.
  await query(
    `update public.productos p set receta_raciones = card.receta_raciones, receta_tiempo_prep = card.receta_tiempo_prep,
       receta_pasos = card.receta_pasos, receta_notas = card.receta_notas
     from jsonb_populate_recordset(null::public.productos, $1::text::jsonb) card where p.id = card.id`,
    [
      JSON.stringify(
        dishes.map(([name, { raciones, minutos, pasos, notas }]) => ({
          id: productId(name),
          receta_raciones: raciones ?? 1,
          receta_tiempo_prep: minutos,
          receta_pasos: pasos?.join('\n'),
          receta_notas: notas,
        })),
      ),
    ],
  )
  // A line points either to an ingredient or to a component, and the other id is null. The name
  // decides: if it is a key of `components` it is a component, even if the pantry had the same
  // name.
  await add(
    query,
    'escandallos',
    dishes.flatMap(([dish, { lleva }]) =>
      Object.entries(lleva).map(([used, cantidad_necesaria]) => ({
        id: idOf('dish line', `${dish} ${used}`),
        producto_id: productId(dish),
        ingrediente_id: used in components ? null : ingredient(used),
        receta_id: used in components ? component(used) : null,
        cantidad_necesaria,
      })),
    ),
  )
}

async function addBook(query: Query) {
  await add(
    query,
    'recetas',
    recipeBook.map(({ nombre, categoria, raciones, dificultad, minutos, foto, descripcion, pasos }) => ({
      id: recipe(nombre),
      local_id,
      nombre,
      categoria,
      raciones_receta: raciones,
      dificultad,
      tiempo_prep: minutos,
      pasos: pasos.join('\n'),
      imagen_url: `/demo/${foto}.svg`,
      descripcion,
    })),
  )
  // The same table as for components, but the amount goes into `cantidad_receta`, for the whole
  // recipe and not for one serving. The kind 'recipe line' keeps these ids apart from 'component
  // line'.
  await add(
    query,
    'receta_ingredientes',
    recipeBook.flatMap(({ nombre, lleva }) =>
      Object.entries(lleva).map(([used, cantidad_receta]) => ({
        id: idOf('recipe line', `${nombre} ${used}`),
        receta_id: recipe(nombre),
        ingrediente_id: ingredient(used),
        cantidad_receta,
      })),
    ),
  )
}
