-- money

-- in whose drawer the cash lies: of what tills that are still open have taken or given back
alter table public.pagos add column apertura_id uuid, add column devuelto_apertura_id uuid,
  add foreign key (apertura_id) references public.apertura_caja on delete set null,
  add foreign key (devuelto_apertura_id) references public.apertura_caja on delete set null;
create index on public.pagos (apertura_id);
create index on public.pagos (devuelto_apertura_id);
create function private.drawer_at(payment public.pagos, moment timestamptz) returns uuid language sql stable as $$
  select id from public.apertura_caja where local_id = payment.local_id and activa and abierto_el <= moment
  order by terminal_id is not distinct from payment.datos_cliente ->> 'cobrado_por_terminal' desc, es_principal desc, abierto_el
  limit 1
$$;
update public.pagos p set apertura_id = private.drawer_at(p, creado_el), devuelto_apertura_id = private.drawer_at(p, anulado_el)
where greatest(creado_el, anulado_el) >= (select min(abierto_el) from public.apertura_caja where activa and local_id = p.local_id);
drop function private.drawer_at;

alter table public.cierre_caja add column por_metodo jsonb, add column tarjetas_regalo jsonb, add column propinas jsonb;

-- what guests have paid in parts comes off the amount on their table's tile
alter table public.mesas add pagado_en_partes numeric not null default 0;
update public.mesas m set pagado_en_partes = p.paid, version = version + 1
from (select mesa_sesion_id, sum(importe) as paid from public.pagos
  where tipo_pago = 'parcial_por_partes' and estado = 'confirmado' and comanda_id is null group by 1) p
where p.mesa_sesion_id = m.sesion_actual_id;

-- restaurants of one owner that have issued in one series under one tax id: the younger ones go on in another
update public.locales l set config_fiscal = config_fiscal || jsonb_build_object('serie', series || chr(64 + place)), version = version + 1
from (
  select id, series, row_number() over (partition by owner, tax_id, series order by creado_el, id)::integer as place
  from public.locales, lateral (
    select coalesce(owner_email, auth_user_id::text) as owner, coalesce(nullif(config_fiscal ->> 'serie', ''), '001') as series,
      upper(trim(coalesce(nullif(nif_fiscal, ''), cif_nif))) as tax_id
  ) issuing
  where owner is not null and tax_id <> ''
) used
where l.id = used.id and place > 1;
