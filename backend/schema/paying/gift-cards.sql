-- Gift cards with a balance, codes for a free dish and codes for a discount. They are money: whoever spends one holds its lock
-- until what it pays is stored.

create table public.tarjetas_regalo (
  id uuid primary key default gen_random_uuid(),
  local_id uuid not null references public.locales on delete cascade,
  codigo text not null check (codigo = upper(trim(codigo)) and codigo <> ''),
  -- 'inactiva' until it is paid
  estado text not null default 'activa' check (estado in ('inactiva', 'activa', 'agotada')),
  -- the end of its last day, which is printed on it
  fecha_caducidad timestamptz,
  creado_el timestamptz not null default now(),

  importe_inicial numeric,
  saldo_actual numeric check (saldo_actual >= 0),
  comprador_nombre text,
  comprador_telefono text,
  destinatario_nombre text,
  url_imagen text,

  -- 'plato_gratis' for a free dish
  tipo_regalo text,
  producto_id uuid references public.productos on delete set null,
  producto_nombre text,

  -- 'percent', or any other text for a fixed amount
  tipo_descuento text,
  valor_descuento numeric,

  pago_id uuid,
  unique (local_id, codigo)
);
comment on table public.tarjetas_regalo is 'Money: pages read codes, functions sell and spend them.';
comment on column public.tarjetas_regalo.pago_id is 'The payment with which it was sold.';
create index on public.tarjetas_regalo (producto_id);
alter table public.tarjetas_regalo add foreign key (pago_id) references public.pagos on delete set null;
create index on public.tarjetas_regalo (pago_id);

alter table public.tarjetas_regalo enable row level security;
-- the picture is drawn with the code of the card that has been sold
grant select, update (url_imagen) on public.tarjetas_regalo to zantivo_account, zantivo_staff;
create policy "cashiers handle them" on public.tarjetas_regalo to zantivo_account, zantivo_staff
  using (local_id in (select access.restaurants_as('Cajero')));

create trigger remove_old_picture after update of url_imagen or delete on public.tarjetas_regalo
  for each row execute function private.remove_old_picture('url_imagen', 'regalos');

-- ---------------------------------------------------------------- selling

/** "RG-7K3M-Q9XD", out of two hundred thousand millions. It is read from paper: no two of its signs look alike. */
create function private.gift_code() returns text language sql volatile set search_path = '' as $$
  select 'RG-' || string_agg(substr('346789ACDEFGHJKMNPQRTUVWXY', get_byte(chance, place) % 26 + 1, 1)
    || case when place = 3 then '-' else '' end, '' order by place)
  from (select sha256(uuid_send(gen_random_uuid())) as chance offset 0) drawn, generate_series(0, 7) place
$$;

/** What is good until this day can be used until its last second. */
create function private.end_of_day(day date, zone text) returns timestamptz
  language sql immutable set search_path = '' as $$
  select (day + 1)::timestamp at time zone zone - interval '1 second'
$$;

/**
 * Sells a gift card: the card with its code, the payment and its ticket, or nothing of it. Idempotent by `p_id`, the card's own:
 * asked for again, the same card comes back.
 */
create function public.rpc_vender_tarjeta_regalo(
  p_local_id uuid, p_id uuid, p_importe numeric, p_metodo_pago text, p_comprador_nombre text default null,
  p_comprador_telefono text default null, p_destinatario_nombre text default null, p_terminal text default null,
  p_device text default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  restaurant public.locales;
  payment public.pagos;
  card public.tarjetas_regalo;
begin
  perform access.must_work_for(p_local_id, 'Cajero');
  perform private.must_be_payable(p_importe);
  perform private.must_be_taken_by_hand(p_metodo_pago, null);
  select * into restaurant from public.locales where id = p_local_id;
  p_importe := private.money(restaurant, p_importe);
  payment := private.registered_payment(p_local_id, 'giftcard_' || p_id, p_importe, p_metodo_pago, null);
  if payment.id is null then
    if p_importe < 5 then
      raise 'El importe mínimo es de 5%', private.currency_symbol(restaurant.config_fiscal);
    end if;
    loop
      insert into public.tarjetas_regalo (id, local_id, codigo, importe_inicial, saldo_actual, comprador_nombre,
        comprador_telefono, destinatario_nombre, fecha_caducidad)
      values (p_id, p_local_id, private.gift_code(), p_importe, p_importe, p_comprador_nombre,
        p_comprador_telefono, p_destinatario_nombre, private.end_of_day(
          (now() at time zone restaurant.zona_horaria + interval '1 year')::date, restaurant.zona_horaria))
      on conflict (local_id, codigo) do nothing returning * into card;
      exit when found;
    end loop;
    payment.local_id := p_local_id;
    payment.tipo_pago := 'giftcard';
    payment.importe := p_importe;
    payment.metodo_pago := p_metodo_pago;
    payment.items := jsonb_build_array(jsonb_build_object(
      'nombre', 'Tarjeta Regalo [' || card.codigo || ']', 'cantidad', 1, 'precio_unitario', p_importe));
    payment.caja_sesion_id := (select id from public.caja_sesiones
      where local_id = p_local_id and estado = 'abierta' order by created_at desc limit 1);
    payment.datos_cliente := jsonb_build_object('metodo_pago', p_metodo_pago, 'cobrado_por_terminal', p_terminal,
      'cobrado_por_device', p_device);
    payment.idempotency_key := 'giftcard_' || p_id;
    payment := private.register_payment(payment, '{}');
    update public.tarjetas_regalo set pago_id = payment.id where id = p_id;
  end if;
  return jsonb_build_object('pago', to_jsonb(payment),
    'tarjeta', (select to_jsonb(c) from public.tarjetas_regalo c where id = p_id and local_id = p_local_id));
end $$;

-- ---------------------------------------------------------------- spending

/** Locks the card with this code, and stops when nobody may spend it any more. */
create function private.card_to_spend(restaurant uuid, code text) returns public.tarjetas_regalo
  language plpgsql set search_path = '' as $$
declare card public.tarjetas_regalo;
begin
  select * into card from public.tarjetas_regalo where local_id = restaurant and codigo = code for no key update;
  if not found then
    raise 'Código no válido o no encontrado en la base de datos.';
  elsif card.fecha_caducidad < now() then
    raise 'Este código ha caducado.';
  end if;
  return card;
end $$;

/** Takes what was handed in with a payment out of a card's balance. It is there again when the payment is given back. */
create function private.spend_card(card public.tarjetas_regalo, payment public.pagos) returns void
  language plpgsql set search_path = '' as $$
declare amount numeric := private.handed_in(payment);
begin
  if (card.estado = 'activa' and card.saldo_actual >= amount) is not true then
    raise 'Esta tarjeta regalo ya no tiene saldo o está desactivada.';
  end if;
  update public.tarjetas_regalo set saldo_actual = saldo_actual - amount,
    estado = case when saldo_actual > amount then 'activa' else 'agotada' end
  where id = card.id;
  insert into private.benefit_uses (id, local_id, kind, gift_card, money, payment)
  values (gen_random_uuid(), payment.local_id, 'money', card.id, amount, payment.id);
end $$;

/**
 * Pays at a table out of a card's balance. `p_cobro` is the payment as the functions take it that charge the whole bill,
 * lines or a part of it. With `p_a_cuenta` the bill stays open for what the card lacks. Payment and balance change together,
 * once for each key.
 */
create function public.rpc_cobrar_con_tarjeta_regalo(p_mesa_id uuid, p_codigo text, p_cobro jsonb) returns jsonb
  language plpgsql security definer set search_path = '' as $$
declare
  restaurant public.locales;
  method constant text := 'Tarjeta Regalo';
  payment uuid;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  select l.* into restaurant from public.locales l join public.mesas m on m.local_id = l.id where m.id = p_mesa_id;
  p_cobro := p_cobro || jsonb_build_object('p_mesa_id', p_mesa_id, 'p_metodo_pago', method);
  payment := (private.registered_payment(restaurant.id, p_cobro ->> 'p_idempotency_key',
    private.money(restaurant, private.number_in(p_cobro, 'p_importe')), method, (p_cobro ->> 'p_sesion_id')::uuid)).id;
  if payment is null then
    payment := private.charge_as_wanted(p_cobro);
    if payment is null then
      raise 'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.' using detail = 'bill_changed';
    end if;
    perform private.spend_card(private.card_to_spend(restaurant.id, p_codigo), p) from public.pagos p where id = payment;
  end if;
  return private.partial_payment(payment);
end $$;

/** Puts a free dish on the newest unpaid order of a table, or on a new one, which it answers. */
create function private.give_dish(at_table public.mesas, card public.tarjetas_regalo, use uuid) returns uuid
  language plpgsql set search_path = '' as $$
declare
  placed uuid;
  dish jsonb := (select jsonb_build_array(jsonb_build_object('id', gen_random_uuid(), 'nombre', nombre || ' (🎁 REGALO)',
    'cantidad', 1, 'precio_unitario', 0, 'precio_base', 0, 'es_regalo', true, 'producto_id', id, 'creado_el', now(),
    'canje', use, 'opciones', options, 'notas', array_to_string(names, ' | ')))
    from public.productos p, private.as_it_comes(p) where id = card.producto_id and local_id = card.local_id);
begin
  if dish is null then
    raise 'El plato de este regalo ya no está en la carta.';
  end if;
  update public.comandas set items = items || (dish -> 0 || jsonb_build_object('anadido', private.last_added(items) + 1))
  where id = (select id from private.unpaid_orders where mesa_id = at_table.id order by creado_el desc, id desc limit 1)
  returning id into placed;
  if not found then
    insert into public.comandas (local_id, mesa_id, sesion_id, items)
    values (at_table.local_id, at_table.id, at_table.sesion_actual_id, dish)
    returning id into placed;
  end if;
  return placed;
end $$;

/** The table as it is with the discount of a code. It has one at a time. */
create function private.with_discount(at_table public.mesas, card public.tarjetas_regalo) returns public.mesas
  language plpgsql stable set search_path = '' as $$
begin
  if at_table.descuento_aplicado then
    raise 'La mesa ya tiene un descuento: %.', at_table.valor_descuento_actual;
  end if;
  at_table.descuento_aplicado := true;
  at_table.valor_descuento_actual := '-' || trim_scale(card.valor_descuento) || case card.tipo_descuento when 'percent' then '%'
    else (select private.currency_symbol(config_fiscal) from public.locales where id = at_table.local_id) end;
  return at_table;
end $$;

/** What a code for a discount would take off a table's bill, and what would be left to pay. It is not used up by that. */
create function public.rpc_probar_descuento(p_mesa_id uuid, p_codigo text, out descuento numeric, out pendiente numeric)
  language plpgsql stable security definer set search_path = '' as $$
declare at_table public.mesas;
begin
  select * into at_table from public.mesas where id = p_mesa_id;
  perform access.must_work_for(at_table.local_id, 'Cajero');
  select bill.discount, bill.due into descuento, pendiente
  from public.tarjetas_regalo c, private.bill_of(private.with_discount(at_table, c)) bill
  where c.local_id = at_table.local_id and codigo = p_codigo;
end $$;

/**
 * Uses up a code for a free dish or a discount at a table. `p_clave` is the page's idempotency key. Answers what the table's
 * discount takes off by then.
 */
create function public.rpc_canjear_regalo(p_mesa_id uuid, p_sesion_id uuid, p_codigo text, p_clave uuid) returns numeric
  language plpgsql security definer set search_path = '' as $$
declare
  at_table public.mesas;
  card public.tarjetas_regalo;
  placed uuid;
begin
  perform access.must_work_for((select local_id from public.mesas where id = p_mesa_id), 'Cajero');
  select * into at_table from public.mesas where id = p_mesa_id for no key update;
  if exists (select from private.benefit_uses where id = p_clave) then
    return (private.bill_of(at_table)).discount;
  end if;
  at_table := private.lock_bill(p_mesa_id, p_sesion_id);
  perform private.must_have_no_card_waiting(p_mesa_id);
  card := private.card_to_spend(at_table.local_id, p_codigo);
  if card.estado <> 'activa' then
    raise 'Este código ya fue canjeado.';
  elsif card.tipo_regalo = 'plato_gratis' and card.producto_nombre is not null then
    placed := private.give_dish(at_table, card, p_clave);
  elsif card.tipo_descuento is not null and card.valor_descuento > 0 then
    at_table := private.with_discount(at_table, card);
    update public.mesas set descuento_aplicado = true, tipo_descuento = p_clave,
      valor_descuento_actual = at_table.valor_descuento_actual
    where id = at_table.id;
  else
    raise 'Esta tarjeta regalo tiene saldo: se cobra con ella.';
  end if;
  update public.tarjetas_regalo set estado = 'agotada', saldo_actual = least(saldo_actual, 0) where id = card.id;
  insert into private.benefit_uses (id, local_id, kind, gift_card, comanda_id, seating)
  values (p_clave, at_table.local_id, case when placed is null then 'discount' else 'dish' end, card.id, placed, p_sesion_id);
  return (private.bill_of(at_table)).discount;
end $$;

/** Whether the discount of a code still lies on a table, or on dishes of guests who have joined others. */
create function private.lies_on_bill(used private.benefit_uses) returns boolean language sql stable set search_path = '' as $$
  select exists (select from public.mesas where sesion_actual_id = used.seating and tipo_descuento = used.id::text)
    or exists (select from public.comandas, jsonb_array_elements(items) line
      where sesion_id = used.seating and estado <> 'cancelada' and line ->> 'canje' = used.id::text and not private.is_cancelled(line))
$$;

/** The codes whose discount has left the bill of these guests before anybody has paid less for it. */
create function private.unused_discounts(of_guests uuid) returns setof uuid language sql stable set search_path = '' as $$
  select id from private.benefit_uses used
  where seating = of_guests and kind = 'discount' and not is_spent and returned_at is null and not private.lies_on_bill(used)
$$;

/** Somebody pays less for what lies on the table: from here on the code is good again only with that payment. */
create function private.spend_discount(of_guests uuid) returns void language plpgsql set search_path = '' as $$
begin
  update private.benefit_uses u set is_spent = true where seating = of_guests and kind = 'discount' and not is_spent
    and exists (select from public.mesas where sesion_actual_id = of_guests and tipo_descuento = u.id::text);
end $$;

/**
 * A payment was given back. Once nobody has paid less for a discount any more its code is good again; while it still lies on the
 * bill, as soon as it leaves.
 */
create function private.return_unspent_discount(of_guests uuid) returns void language sql set search_path = '' as $$
  update private.benefit_uses u set is_spent = false
  where seating = of_guests and kind = 'discount' and is_spent and not exists (
    select from public.pagos where mesa_sesion_id = of_guests and estado = 'confirmado' and datos_cliente ->> 'canje' = u.id::text);
  select private.give_benefits_back(array(select private.unused_discounts(of_guests)))
$$;

/** A code whose discount leaves its table is good again. Guests who have moved have it at their new one. */
create function private.return_discount() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform private.give_benefits_back(array(select private.unused_discounts(old.sesion_actual_id)));
  return null;
end $$;
create trigger return_discount after update on public.mesas for each row
  when (old.tipo_descuento is not null and new.tipo_descuento is distinct from old.tipo_descuento)
  execute function private.return_discount();

grant execute on function public.rpc_vender_tarjeta_regalo, public.rpc_cobrar_con_tarjeta_regalo,
  public.rpc_probar_descuento, public.rpc_canjear_regalo to zantivo_account, zantivo_staff;
