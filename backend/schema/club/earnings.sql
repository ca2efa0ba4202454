-- Points and cashback that members earn with a payment, and lose with its refund.

/**
 * The set menus among paid lines, as the stamp cards count them. One without an id is known by its name, and one that came
 * dish by dish by the id of its batch, or by its fullest course. A menu that a card made free gets no stamp.
 */
create function private.menus_in(lines jsonb, restaurant uuid)
  returns table (menu uuid, name text, units integer) language sql stable set search_path = '' as $$
  with said as (
    select line, place, coalesce(private.as_number(line -> 'cantidad'), 1) as units,
      line ->> 'nombre' ~* '^(medio\s+)?men[uúÚ]:' or line @? '$ ? (@.isMenuHeader == true).subItems' as is_whole,
      coalesce(line ->> 'menu_id', line -> 'subItems' -> 0 ->> 'menu_id') as id,
      trim(regexp_replace(line ->> 'nombre', '^(medio\s+)?men[uúÚ]:', '', 'i')) as name
    from jsonb_array_elements(lines) with ordinality all_lines (line, place)
  ), found as (
    select m.id as menu, m.nombre, said.* from said join public.menus m on m.local_id = restaurant
      and case when said.id is not null then m.id::text = said.id else is_whole and lower(m.nombre) = lower(said.name) end
    where is_whole or line -> 'es_menu' = 'true'
      -- of the dishes of a menu, which may be paid at different times, the one with its price stands for it
      and (line -> 'precio_menu' is null or line -> '_menu_base_charged' = 'true')
  ), courses as (
    select menu, sum(units) as units from found where not is_whole
    group by menu, coalesce(line ->> 'menu_pase_id', line ->> 'pase', line ->> 'pase_orden')
  ), counted as (
    select menu, min(nombre) as name, coalesce(nullif(sum(units) filter (where is_whole), 0),
      nullif(count(distinct line ->> 'parent_menu_id') filter (where not is_whole), 0),
      (select max(units) from courses c where c.menu = found.menu)) as units
    from found group by menu
  )
  select menu, name, (units - (select count(*) from jsonb_array_elements(lines) line
    where line -> 'club_meta' ->> 'type' = 'free_menu' and line -> 'club_meta' ->> 'menu_id' = menu::text))::integer
  from counted
$$;

create table private.earnings (
  payment uuid not null references public.pagos on delete cascade,
  customer uuid not null references public.clientes on delete cascade,
  spent numeric not null default 0,
  points integer not null default 0,
  cashback numeric not null default 0,
  visits integer not null default 0,
  card uuid references public.menu_loyalty_cards on delete cascade,
  stamps integer not null default 0
);
comment on table private.earnings is
  'What members have earned with payments. Money that goes back takes just this along, whoever sits at the table by then.';
create index on private.earnings (payment);
create index on private.earnings (customer);
create index on private.earnings (card);

/** Adds what a payment earns to the balances of its member. */
create function private.earn(payment uuid, customer uuid, spent numeric default 0, points integer default 0,
  cashback numeric default 0, visits integer default 0, card uuid default null, stamps integer default 0
) returns void language plpgsql set search_path = '' as $$
begin
  insert into private.earnings (payment, customer, spent, points, cashback, visits, card, stamps)
  values (payment, customer, spent, points, cashback, visits, card, stamps);
  update public.clientes set puntos = puntos + points, saldo_cashback = saldo_cashback + cashback,
    visitas = visitas + visits, total_gastado = total_gastado + spent, ultima_visita = now()
  where id = customer and card is null;
  update public.menu_loyalty_cards set current_stamps = current_stamps + stamps, updated_at = now() where id = card;
end $$;

/** The money handed in with a payment. Orders taken along are charged with their tip. */
create function private.handed_in(payment public.pagos) returns numeric
  language sql immutable as $$
  select payment.importe + case when payment.tipo_pago in ('takeaway', 'domicilio') then 0
    else coalesce(private.number_in(payment.datos_cliente, 'propina'), 0) end
$$;

/** Credits a member for a payment: points and cashback for all that was handed in, and perhaps a visit. */
create function private.credit_spending(member uuid, payment public.pagos, is_visit boolean) returns void
  language plpgsql set search_path = '' as $$
declare
  rules public.config_marketing;
  decimals integer := (select private.decimals(config_fiscal) from public.locales where id = payment.local_id);
  amount numeric := private.handed_in(payment);
begin
  if member is null or amount = 0 then
    return;
  end if;
  select * into rules from public.config_marketing where local_id = payment.local_id;
  perform private.earn(payment.id, member, spent => amount,
    points => round(amount * coalesce(nullif(rules.puntos_por_euro, 0), 10))::integer,
    cashback => round(amount * coalesce(rules.porcentaje_cashback, 5) / 100, decimals));
  if is_visit then
    -- apart: it may outlast this payment
    perform private.earn(payment.id, member, visits => 1);
  end if;
end $$;

/** Paid by a guest with the own phone, not to the restaurant. */
create function private.is_from_phone(payment public.pagos) returns boolean language sql immutable as $$
  select payment.metodo_pago = 'Tarjeta (QR)'
$$;

/** So many stamps for set menus of a kind. They only add up: what a full card is worth stays until its menu is taken. */
create function private.stamp_card(payment public.pagos, menu uuid, name text, units integer) returns void
  language plpgsql set search_path = '' as $$
declare card uuid;
begin
  insert into public.menu_loyalty_cards (customer_id, restaurant_id, menu_id, menu_nombre)
  values (payment.socio_id, payment.local_id, menu, name)
  on conflict (customer_id, restaurant_id, menu_id) do update set updated_at = now()
  returning id into card;
  perform private.earn(payment.id, payment.socio_id, card => card, stamps => units);
end $$;

/**
 * A stamp for each set menu among lines that these payments have paid together. Guests with phones share them by what each has
 * paid, and the table's member has those of all that the restaurant took. What does not come out even goes to the last of them.
 */
create function private.stamp_cards(payments public.pagos[], lines jsonb) returns void
  language plpgsql set search_path = '' as $$
declare
  paid record;
  earner record;
begin
  perform from public.clientes where id in (select socio_id from unnest(payments)) order by id for no key update;
  if not found then
    return;
  end if;
  for paid in select * from private.menus_in(lines, payments[1].local_id) where units > 0 loop
    for earner in
      with payers as (
        select (array_agg(p order by p.creado_el desc, p.id) filter (where p.socio_id is not null))[1] as payment,
          case when count(*) = cardinality(payments) then paid.units
            -- parts that differ by a cent are alike
            else floor(round(paid.units * sum(private.handed_in(p)) / sum(sum(private.handed_in(p))) over (), 1)) end as share
        from unnest(payments) p group by case when private.is_from_phone(p) then p.id end
      ), shared as (
        select payers.payment, share, paid.units - sum(share) over () as rest,
          row_number() over (order by (payers.payment).creado_el desc nulls last) = 1 as is_last
        from payers
      )
      select shared.payment, (share + case when is_last then rest else 0 end)::integer as stamps from shared
      where (shared.payment).id is not null order by (shared.payment).socio_id, (shared.payment).id
    loop
      if earner.stamps > 0 then
        perform private.stamp_card(earner.payment, paid.menu, paid.name, earner.stamps);
      end if;
    end loop;
  end loop;
end $$;

/**
 * Points that a member has spent already cannot be taken back. The benefits that they were spent on give that much less, should
 * they leave their bills.
 */
create function private.take_off_benefits(spent private.benefit_uses) returns void
  language plpgsql set search_path = '' as $$
declare benefit private.benefit_uses;
begin
  if spent.points > 0 then
    -- a prize on its way to the table would come back as what is left of its points
    update private.benefit_uses u set points = r.puntos, reward = null
    from public.recompensas_clientes r where r.id = u.reward and customer = spent.customer and returned_at is null
      and comanda_id is not null;
  end if;
  for benefit in select * from private.benefit_uses where customer = spent.customer and returned_at is null
    and (points > 0 and spent.points > 0 or cashback > 0 and spent.cashback > 0 or card = spent.card and spent.stamps > 0)
    -- what has been paid for hardly ever comes back
    order by exists (select from public.comandas where id = comanda_id and pagado), id
  loop
    update private.benefit_uses set points = greatest(0, points - greatest(0, spent.points)),
      cashback = greatest(0, cashback - greatest(0, spent.cashback)),
      stamps = case when card = spent.card then greatest(0, stamps - greatest(0, spent.stamps)) else stamps end
    where id = benefit.id;
    spent.points := spent.points - benefit.points;
    spent.cashback := spent.cashback - benefit.cashback;
    spent.stamps := spent.stamps - case when benefit.card = spent.card then benefit.stamps else 0 end;
  end loop;
end $$;

/** Prizes of these members that nobody has eaten: they wait for another day, or lie in a cart. What the kitchen has is eaten. */
create function private.uneaten_prizes(members uuid[]) returns setof public.recompensas_clientes
  language sql stable set search_path = '' as $$
  select r from public.recompensas_clientes r where cliente_id = any (members) and puntos > 0 and (estado = 'Pendiente'
    or estado = 'Canjeado' and exists (
      select from private.benefit_uses u join public.carrito_compartido c using (id, local_id) where u.reward = r.id))
  order by created_at desc, id
$$;

/** The member lacks points that are to be taken back: the newest prizes are undone until there are enough. */
create function private.undo_prizes(member uuid, needed integer) returns void
  language plpgsql set search_path = '' as $$
declare prize public.recompensas_clientes;
begin
  for prize in select * from private.uneaten_prizes(array[member]) loop
    exit when (select puntos from public.clientes where id = member) >= needed;
    delete from public.carrito_compartido where (id, local_id) in (
      select id, local_id from private.benefit_uses where reward = prize.id);
    delete from public.recompensas_clientes where id = prize.id;
    perform private.change_balance(member, 'premio anulado ' || prize.id, prize.puntos, 0);
  end loop;
end $$;

/** Takes back what was earned with a payment that is given back. */
create function private.take_earnings_back(given_back public.pagos) returns void
  language plpgsql set search_path = '' as $$
declare
  earned private.earnings;
  member public.clientes;
  stamps integer;
  spent private.benefit_uses;
  members uuid[] := array(select customer from private.earnings where payment = given_back.id);
begin
  -- carts first, as guests do who change them
  perform from public.carrito_compartido where id in (select u.id from private.benefit_uses u
    join private.uneaten_prizes(members) prize on prize.id = u.reward) order by id for update;
  perform from public.clientes where id = any (members)
  order by id for no key update;
  -- A visit, and the stamps for all that the restaurant took, are those of the whole bill: they stay as long as another part does.
  -- A guest's phone has its own.
  update private.earnings e set payment = other.id
  from (select id from public.pagos p where comanda_id = given_back.comanda_id and estado = 'confirmado'
    and 'parcial_por_items' not in (tipo_pago, given_back.tipo_pago)
    and (socio_id = given_back.socio_id or not private.is_from_phone(p) and not private.is_from_phone(given_back))
    order by creado_el, id limit 1) other
  where e.payment = given_back.id and e.spent = 0;

  for earned in delete from private.earnings where payment = given_back.id returning * loop
    perform private.undo_prizes(earned.customer, earned.points);
    select * into member from public.clientes where id = earned.customer;
    select current_stamps into stamps from public.menu_loyalty_cards where id = earned.card for no key update;
    update public.clientes set puntos = greatest(0, puntos - earned.points),
      saldo_cashback = greatest(0, saldo_cashback - earned.cashback), visitas = greatest(0, visitas - earned.visits),
      total_gastado = greatest(0, total_gastado - earned.spent)
    where id = member.id and earned.card is null;
    update public.menu_loyalty_cards set current_stamps = greatest(0, current_stamps - earned.stamps), updated_at = now()
    where id = earned.card;
    spent.customer := member.id;
    spent.points := earned.points - member.puntos;
    spent.cashback := earned.cashback - member.saldo_cashback;
    spent.card := earned.card;
    spent.stamps := earned.stamps - stamps;
    perform private.take_off_benefits(spent);
  end loop;
end $$;
