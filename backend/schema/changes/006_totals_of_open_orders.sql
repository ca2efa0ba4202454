-- The bills of tables cost what their lines say: a payment whose lines cost something else is refused from now on.
update public.comandas o set total = owed, version = version + 1
from (
  select o.id, coalesce(sum(round(price * coalesce(nullif(units, 0), 1), decimals)), 0) as owed
  from public.comandas o
  join (select id, coalesce(jsonb_path_query_first(config_fiscal, '$.moneda_decimales.double()', silent => true)::integer,
    2) as decimals from public.locales) restaurant on restaurant.id = o.local_id
  left join lateral (
    select jsonb_path_query_first(line, '$.cantidad ? (@.type() == "number")')::numeric as units,
      coalesce(jsonb_path_query_first(line, '$.precio_unitario ? (@.type() == "number")'),
        jsonb_path_query_first(line, '$.precio ? (@.type() == "number")'),
        jsonb_path_query_first(line, '$.precio_base ? (@.type() == "number")'), '0')::numeric as price
    from jsonb_array_elements(o.items) line
    where line ->> 'estado_item' is distinct from 'cancelado' and line ->> 'pagado_el' is null
      and line -> '_cancelled' is distinct from 'true'
  ) lines on true
  where o.tipo = 'Mesa' and not pagado and estado not in ('pagada', 'cancelada')
  group by o.id
) bills where bills.id = o.id and owed <> total;
