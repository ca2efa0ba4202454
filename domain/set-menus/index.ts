/**
 * Set menus, from the choice of the dishes to the order. Nothing here is changed in place: every step gives a new
 * composition, or the same one when the step is not possible (a full course, a dish that is not there).
 *
 * The road of a menu:
 *
 *   const unfinished = findUnfinished(menu, lines)          the table may have menus of this kind that lack courses
 *   let composition = unfinished && wantsToGoOn ? resumeMenu(unfinished, Date.now()) : startMenu(menu, Date.now())
 *
 *   composition = resize(composition, 2)                    two menus at once
 *   composition = chooseFormat(composition, true)           half menus
 *   composition = doubleCourse(composition, course.id, true)
 *
 *   openCourses(composition)                                the courses on the screen, each with
 *   quotaOf, pickedIn, picksOf, isFull (composition, course.id)
 *   composition = addDish(composition, course.id, pickDish(dish, product))
 *   composition = removeDish(composition, course.id, pick.id)
 *   nextUnfilled(composition, course.id)                    where to go when a course is full
 *   priceSoFar(composition), missingDishes(composition)
 *
 *   const courses = startedCourses(composition)             or fullCourses
 *   const menus = menusFor(composition, courses)                        for the cart: one line a menu, with its dishes
 *   composition = markSent(composition, courses.map(course => course.id))
 *   menus.flatMap(menu => linesOfMenu(menu, new Date().toISOString()))  for the order
 *
 * Or, past the cart, whole courses straight to the kitchen: `linesOfCourses`, then `markSent`, until `isComplete`.
 *
 * Other ways of choosing a dish, all of them added with `addDish`: `pickVariant` (a unit with options of its own, set
 * by `customizePick`), `pickProduct` (a dish that leaves the choice; `addOrSwapProduct` replaces the one taken before),
 * `pickFromCourse` (a dish of another course). `takeBackDish` undoes the last tap on a dish. A dessert left for later:
 * `startDessert`, then `chooseDessert` of `domain/orders` with the `chosenDessert`.
 *
 * Guests put menus together on their phones: `composeForGuest` makes them of what a phone names. Their first screen only
 * asks `menu.ts`, by itself: it is not to bring the rest over a poor network.
 */
export * from './composition.ts'
export * from './guest-menus.ts'
export * from './menu.ts'
export * from './picks.ts'
export * from './sending.ts'
export * from './unfinished.ts'
