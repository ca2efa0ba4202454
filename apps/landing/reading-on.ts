/** Pictures and cards that lie further down come in when they are reached. */
export function showWhenReached() {
  const arrivals = new IntersectionObserver(entries => {
    for (const { target, isIntersecting } of entries) {
      if (!isIntersecting) continue
      target.classList.remove('unseen')
      arrivals.unobserve(target)
    }
  })
  for (const item of document.querySelectorAll('[data-fade]')) {
    if (item.getBoundingClientRect().top < innerHeight) continue
    item.classList.add('unseen')
    arrivals.observe(item)
  }
}
