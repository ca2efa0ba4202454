-- A payment that found a stamp card full emptied it, and called a menu free that had been charged. Its member has the stamps now:
-- those of the card and the menu's own.
update public.menu_loyalty_cards card set current_stamps = current_stamps + 10 * charged.menus,
  total_redeemed_menus = greatest(0, total_redeemed_menus - charged.menus)
from (select card, sum(free_menus)::integer as menus from private.earnings where free_menus > 0 group by card) charged
where charged.card = card.id;
update private.earnings set stamps = stamps + 10 * free_menus where free_menus > 0;
alter table private.earnings drop column free_menus;

-- More groups of options than any dish has would fill the memory with those that nobody chooses.
update public.productos set modificadores_ids = modificadores_ids[:100] where cardinality(modificadores_ids) > 100;
alter table public.productos add check (cardinality(modificadores_ids) <= 100);
