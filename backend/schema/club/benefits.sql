-- Benefits that members and gift codes have given for a meal. Every use of a benefit is a row of its own, written by the function
-- that causes it. The lines of orders and the data of payments name it for showing; giving back goes by the row, once.

create table private.benefit_uses (
  -- the idempotency key, made by the page: asked for again, it is the same use
  id uuid primary key,
  local_id uuid not null references public.locales on delete cascade,
  kind text not null check (kind in ('cashback', 'prize', 'free_menu', 'dish', 'web', 'discount', 'money')),
  -- whose it was: a member's, or of whoever had the gift card
  customer uuid references public.clientes on delete cascade,
  gift_card uuid references public.tarjetas_regalo on delete cascade,
  -- what it has cost them; the code for a dish or a discount itself is worth nothing more
  points integer not null default 0 check (points >= 0),
  cashback numeric not null default 0 check (cashback >= 0),
  card uuid references public.menu_loyalty_cards on delete set null,
  stamps integer not null default 0 check (stamps >= 0),
  -- a prize that was taken before, with points
  reward uuid references public.recompensas_clientes on delete set null,
  money numeric not null default 0 check (money >= 0),
  -- what they have got for it: a line of an order or all of it, the discount of a table, a payment; nothing yet in a cart
  comanda_id uuid references public.comandas on delete cascade,
  seating uuid references public.mesa_sesiones on delete cascade,
  payment uuid references public.pagos on delete cascade,
  -- of a table's discount: somebody has paid less for it already
  is_spent boolean not null default false,
  returned_at timestamptz,
  check ((customer is null) <> (gift_card is null))
);
comment on table private.benefit_uses is 'Cashback, prizes, free menus, gift codes and gift cards that have been used, each use once.';
create index on private.benefit_uses (local_id);
create index on private.benefit_uses (customer);
create index on private.benefit_uses (gift_card);
create index on private.benefit_uses (card);
create index on private.benefit_uses (reward);
create index on private.benefit_uses (comanda_id);
create index on private.benefit_uses (seating);
create index on private.benefit_uses (payment);

/** Gives members and gift cards back what these uses have cost them, once. */
create function private.give_benefits_back(uses uuid[]) returns void
  language plpgsql set search_path = '' as $$
declare used private.benefit_uses;
begin
  -- members first, then gift cards, as whoever spends or loses a balance does
  perform from public.clientes where id in (select customer from private.benefit_uses where id = any (uses))
  order by id for no key update;
  for used in
    update private.benefit_uses set returned_at = now() where returned_at is null and id = any (uses) returning *
  loop
    if used.customer is not null then
      perform private.change_balance(used.customer, 'devuelto ' || used.id, used.points, used.cashback);
      update public.menu_loyalty_cards set current_stamps = current_stamps + used.stamps,
        total_redeemed_menus = greatest(0, total_redeemed_menus - 1), updated_at = now()
      where id = used.card;
      update public.recompensas_clientes set estado = 'Pendiente' where id = used.reward;
    end if;
    -- who gets money back on a card that is over by then has a month to spend it
    update public.tarjetas_regalo set estado = 'activa', saldo_actual = saldo_actual + used.money,
      fecha_caducidad = case when used.money > 0 and fecha_caducidad < now() + interval '1 month' then now() + interval '1 month'
        else fecha_caducidad end
    where id = used.gift_card;
  end loop;
end $$;

/** Benefits that lie on a line of an order and have left it, with the line or with all of the order. */
create function private.benefits_gone_from(placed public.comandas) returns uuid[]
  language plpgsql stable set search_path = '' as $$
begin
  return array(
    select id from private.benefit_uses used where comanda_id = placed.id and returned_at is null
      and (placed.estado = 'cancelada' or kind in ('cashback', 'prize', 'free_menu', 'dish') and not exists (
        select from jsonb_array_elements(placed.items) line
        where not private.is_cancelled(line) and used.id::text in (line -> 'club_meta' ->> 'clave', line ->> 'canje')))
    union all
    select id from private.unused_discounts(placed.sesion_id) id);
end $$;

/** These orders cost less by now than the cashback on them: so much of it their members have again. */
create function private.return_cashback(orders uuid[], too_much numeric) returns void
  language plpgsql set search_path = '' as $$
declare
  gift record;
  rest numeric;
begin
  for gift in
    select id, (place - 1)::text as place, line, -private.unit_price(line) as worth
    from public.comandas, jsonb_array_elements(items) with ordinality all_lines (line, place)
    where id = any (orders) and line -> 'club_meta' ->> 'type' = 'cashback' and private.is_owed(line) order by id, place
  loop
    rest := least(too_much, gift.worth);
    exit when rest <= 0;
    -- a use that lies on no line goes back by itself
    perform private.part_of_gift(gift.line, rest, gift.id, gift.id);
    update public.comandas set items = jsonb_set(items, array[gift.place], private.gift_of(gift.line, gift.worth - rest))
    where id = gift.id;
    too_much := too_much - rest;
  end loop;
end $$;

-- ---------------------------------------------------------------- gifts for a dish

/**
 * How many of what a free menu or a prize is for stand among these lines. What is on the house needs neither. A guest with a phone
 * has chosen the very menu: its id ends with the key of the benefit.
 */
create function private.gift_is_for(gift jsonb, is_chosen boolean, lines jsonb) returns numeric
  language sql immutable set search_path = '' as $$
  select coalesce(sum(units), 0) from (
    -- the dishes of a menu are one menu
    select max(greatest(1, private.as_number(line -> 'cantidad'))) as units
    from jsonb_array_elements(lines) with ordinality all_lines (line, place)
    where not private.is_cancelled(line) and line -> 'es_regalo' is distinct from 'true' and not line ? 'club_meta'
      and case when is_chosen then line ->> 'parent_menu_id' like '%' || (gift ->> 'clave')
        when gift ->> 'type' = 'prize' then line ->> 'producto_id' = gift ->> 'product_id' and line ->> 'parent_menu_id' is null
        else coalesce(line ->> 'menu_id' = gift ->> 'menu_id',
          lower(regexp_replace(line ->> 'nombre', '^(medio\s+)?men[uúÚ]:\s*', '', 'i')) = lower(gift ->> 'nombre')) end
    group by coalesce(line ->> 'parent_menu_id', place::text)
  ) found
$$;

/**
 * A free menu leaves the bill with its menu, and a prize with its dish: else it would pay for the others. One that was given
 * before its dish was ordered goes on waiting for it.
 */
create function private.take_gifts_off(before public.comandas, now public.comandas) returns void
  language plpgsql set search_path = '' as $$
declare gone record;
begin
  for gone in
    with unpaid as (
      select * from public.comandas where sesion_id = before.sesion_id and not pagado and estado not in ('pagada', 'cancelada')
    ), lying as (
      select id as placed, creado_el, place, line -> 'club_meta' as gift,
        private.gift_is_for(line -> 'club_meta', true, before.items) > 0 or exists (
          select from unpaid u where private.gift_is_for(line -> 'club_meta', true, u.items) > 0) as is_chosen
      from unpaid, jsonb_array_elements(items) with ordinality all_lines (line, place)
      where line @? '$ ? (@.es_club_discount == true).club_meta ? (@.type == "free_menu" || @.type == "prize")'
        and private.is_owed(line)
    ), gifts as (
      select *, count(*) over same as given, row_number() over (same order by creado_el desc, place desc) as newest
      from lying
      window same as (partition by case when is_chosen then gift ->> 'clave' end, gift ->> 'type', gift ->> 'menu_id',
        gift ->> 'nombre', gift ->> 'product_id')
    )
    select placed, array_agg(gift ->> 'clave') as keys from gifts
    where newest <= least(
      private.gift_is_for(gift, is_chosen, before.items)
        - case when now.estado = 'cancelada' then 0 else private.gift_is_for(gift, is_chosen, now.items) end,
      given - (select sum(private.gift_is_for(gift, is_chosen, private.owed_of(items))) from unpaid))
    group by placed order by placed
  loop
    update public.comandas o set items = lines,
      estado = case when lines @? '$[*] ? (@.estado_item != "cancelado" || !exists(@.estado_item))' then estado else 'cancelada' end
    from (
      select jsonb_agg(case when line -> 'club_meta' ->> 'clave' = any (gone.keys) then private.cancelled(line) else line end
        order by place) as lines
      from public.comandas, jsonb_array_elements(items) with ordinality all_lines (line, place) where id = gone.placed
    ) without
    where o.id = gone.placed;
  end loop;
end $$;
