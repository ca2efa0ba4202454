-- Columns of which some callers see a part only.

/**
 * What tells in an order's data how to reach a customer, or where one lives; and the name of a card payment, with which the
 * customer's page gets the receipt.
 */
create function access.contact_keys() returns text[] language sql immutable set search_path = '' as $$
  select '{telefono,email,direccion,cp,piso,direccion_lat,direccion_lng,direccion_formato,direccion_km,zona_reparto,
    stripe_session_id}'::text[]
$$;
grant execute on function access.contact_keys to zantivo_anon, zantivo_account, zantivo_staff;

/**
 * One line a column: what the caller sees of it, as SQL on a row of its table. All that gives rows out goes by this list:
 * what pages read, filter and sort by, the rows that functions answer with, and live changes. A function that answers with
 * JSON of its own leaves such columns out.
 */
create function private.partly_shown() returns table (table_name text, column_name text, shown text)
  language sql immutable set search_path = '' as $$
  values
    -- whoever knows a table's code can order there from home
    ('mesas', 'qr_code_data', 'case when local_id in (select access.managed()) then qr_code_data end'),
    -- riders see where they deliver, or may deliver
    ('comandas', 'datos_cliente',
      'case when local_id in (select access.restaurants_as(''Cajero'')) or tipo = ''Domicilio''
        and coalesce(datos_cliente ->> ''repartidor_id'', (select access.rider())::text) = (select access.rider())::text
        then datos_cliente else datos_cliente - access.contact_keys() end'),
    ('pagos', 'datos_cliente',
      'case when local_id in (select access.restaurants_as(''Cajero''))
        then datos_cliente else datos_cliente - access.contact_keys() end'),
    -- the sale of a gift card names its code, which is money
    ('pagos', 'items',
      'case when tipo_pago <> ''giftcard'' or local_id in (select access.restaurants_as(''Cajero''))
        then items else ''[]'' end'),
    ('tickets_fiscales', 'items',
      'case when tipo_venta is distinct from ''giftcard'' or local_id in (select access.restaurants_as(''Cajero''))
        then items else ''[]'' end'),
    ('tickets_fiscales', 'receptor_direccion',
      'case when local_id in (select access.restaurants_as(''Cajero'')) then receptor_direccion end')
$$;
