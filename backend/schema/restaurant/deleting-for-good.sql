-- Deleting people who want to be forgotten: an account with its restaurants, or a member's card. What the law makes a restaurant
-- keep stays, out of everybody's reach. `scripts/forget.ts` calls these functions; no page does.

/**
 * The tables kept of a deleted restaurant, without its guests and its staff: the books, and what the service has paid for its
 * sale.
 */
create function private.is_kept_for_the_law(of_restaurant regclass) returns boolean language sql immutable set search_path = '' as $$
  select of_restaurant = any (array[
    'public.tickets_fiscales', 'public.series_fiscales', 'private.receipt_numbers', 'public.facturas_clientes',
    'public.comandas', 'public.pagos', 'public.apertura_caja', 'public.cierre_caja', 'public.retiradas_caja',
    'public.facturas_gastos', 'public.factura_lineas', 'public.gastos_categorias',
    'public.canales_reparto', 'public.liquidaciones_plataforma',
    'public.comercial_ventas', 'public.comercial_setups', 'private.ended_sales', 'private.past_subscriptions']::regclass[])
$$;

/** The data of an order or a payment without those of people. The rest is money. */
create function private.without_people(bag jsonb) returns jsonb language sql immutable as $$
  select bag - '{nombre,telefono,phone,email,direccion,piso,cp,direccion_lat,direccion_lng,direccion_formato,direccion_km,
    notas_reparto,notas_pedido,codigo_pedido,client_id,cliente_id,club_member_id,comensal_id,creado_por,cajero,camarero,
    repartidor_nombre,repartidor_id}'::text[]
$$;

create function private.lines_without_people(lines jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(line - '{notas,nota,comensal_id,comensal_nombre}'::text[] order by place), '[]')
  from jsonb_array_elements(lines) with ordinality all_lines (line, place)
$$;

/** Whose restaurants they are. */
create function private.owned_by(address text) returns setof public.locales language sql stable set search_path = '' as $$
  select l.* from public.locales l left join private.accounts a on a.id = l.auth_user_id
  where coalesce(l.owner_email, a.email) = lower(trim(address))
$$;

/**
 * Deletes a restaurant for good, so much at a time. True while there is more to do; called again after it was interrupted it goes
 * on where it was.
 */
create function private.forget_restaurant(restaurant uuid) returns boolean language plpgsql set search_path = '' as $$
declare emptied regclass;
begin
  -- first nobody orders and works there any more
  update public.locales set eliminado_el = now() where id = restaurant and eliminado_el is null;
  if found then
    return true;
  elsif exists (select from public.pending_table_payments where local_id = restaurant and estado in ('pendiente', 'por_devolver')) then
    raise 'Hay un pago con tarjeta a medias, o que se está devolviendo. Vuelve a intentarlo en media hora, con el servicio en marcha.';
  end if;
  -- the orders of a seating know by it that they were paid together
  update public.comandas o set nombre_cliente = null, notas_pedido = null, cliente_id = null, mesa_id = null, sesion_id = null,
    items = private.lines_without_people(items),
    datos_cliente = private.without_people(datos_cliente) || case when datos_cliente ->> 'pago_id' is null and pagado then
      coalesce((select jsonb_build_object('pago_id', id) from public.pagos where mesa_sesion_id = o.sesion_id limit 1), '{}')
      else '{}' end
  where id in (select id from public.comandas c where local_id = restaurant and (
    num_nonnulls(nombre_cliente, notas_pedido, cliente_id, mesa_id, sesion_id) > 0
    or datos_cliente <> private.without_people(datos_cliente) or items <> private.lines_without_people(items)) limit 500);
  if found then
    return true;
  end if;
  update public.pagos set socio_id = null, mesa_id = null, mesa_sesion_id = null,
    items = private.lines_without_people(items), datos_cliente = private.without_people(datos_cliente)
  where id in (select id from public.pagos where local_id = restaurant and (num_nonnulls(socio_id, mesa_id, mesa_sesion_id) > 0
    or datos_cliente <> private.without_people(datos_cliente) or items <> private.lines_without_people(items)) limit 500);
  if found then
    return true;
  end if;

  -- a table that is busy could not go, nor an ingredient that a dish names
  update public.mesas set estado = 'libre', sesion_actual_id = null where local_id = restaurant;
  delete from public.escandallos where local_id = restaurant;
  delete from public.receta_ingredientes where local_id = restaurant;
  for emptied in
    select attrelid from pg_catalog.pg_attribute join pg_catalog.pg_class c on c.oid = attrelid
    where attname = 'local_id' and relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      and not private.is_kept_for_the_law(attrelid)
    order by attrelid
  loop
    execute format('delete from %s where local_id = $1', emptied) using restaurant;
  end loop;
  delete from private.files where belongs_to = restaurant and bucket not in (select name from private.buckets where is_private);
  update public.locales set owner_email = null, auth_user_id = null, logo_url = null, telefono = null,
    delivery_lat = null, delivery_lng = null, delivery_direccion_formato = null,
    config_impresoras = default, config_alertas = default, config_web_buttons = default
  where id = restaurant;
  -- nor does anybody have to hear of it
  delete from private.changes where place = restaurant::text;
  return false;
end $$;

/** The sign-in. What other restaurants know of this person is theirs. */
create function private.forget_account(address text) returns boolean language plpgsql set search_path = '' as $$
begin
  delete from private.accounts where email = lower(trim(address));
  return found;
end $$;

/** The cards of a member in one restaurant's club: by the address, also that of the sign-in. */
create function private.cards_of(address text, restaurant uuid) returns setof public.clientes
  language sql stable set search_path = '' as $$
  select c.* from public.clientes c left join private.accounts a on a.id = c.auth_user_id
  where local_id = restaurant and lower(trim(address)) in (c.email, a.email)
$$;

/** Her card with all that it holds. Sales and tickets stay, and name her no more than the law asks. */
create function private.forget_member(address text, restaurant uuid) returns boolean language plpgsql set search_path = '' as $$
begin
  -- what lies in a cart goes first: without her card nothing says how much of it the table may have
  delete from public.carrito_compartido where (id, local_id) in (
    select u.id, u.local_id from private.benefit_uses u join private.cards_of(address, restaurant) card on card.id = u.customer);
  delete from public.clientes where id in (select id from private.cards_of(address, restaurant));
  return found;
end $$;
