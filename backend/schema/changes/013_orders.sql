-- Every use of a benefit has a row of its own. What lines and payments said of it until now is taken over once.
create function private.is_id(key text) returns boolean language sql immutable as $$
  select key ~ '^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$'
$$;
create table private.benefit_uses (
  id uuid primary key,
  local_id uuid not null references public.locales on delete cascade,
  kind text not null check (kind in ('cashback', 'prize', 'free_menu', 'dish', 'web', 'discount', 'money')),
  customer uuid references public.clientes on delete cascade,
  gift_card uuid references public.tarjetas_regalo on delete cascade,
  points integer not null default 0 check (points >= 0),
  cashback numeric not null default 0 check (cashback >= 0),
  card uuid references public.menu_loyalty_cards on delete set null,
  stamps integer not null default 0 check (stamps >= 0),
  reward uuid references public.recompensas_clientes on delete set null,
  money numeric not null default 0 check (money >= 0),
  comanda_id uuid references public.comandas on delete cascade,
  seating uuid references public.mesa_sesiones on delete cascade,
  payment uuid references public.pagos on delete cascade,
  is_spent boolean not null default false,
  returned_at timestamptz,
  check ((customer is null) <> (gift_card is null))
);
create index on private.benefit_uses (local_id);
create index on private.benefit_uses (customer);
create index on private.benefit_uses (gift_card);
create index on private.benefit_uses (card);
create index on private.benefit_uses (reward);
create index on private.benefit_uses (comanda_id);
create index on private.benefit_uses (seating);
create index on private.benefit_uses (payment);

-- on which order each lies
create temporary table lies_on on commit drop as
select distinct on (key) key::uuid as key, o.id, o.local_id, line -> 'club_meta' ->> 'type' as kind
from public.comandas o, jsonb_array_elements(o.items) line, coalesce(line -> 'club_meta' ->> 'clave', line ->> 'canje') key
where o.items @? '$[*] ? (exists (@.club_meta.clave) || exists (@.canje))' and private.is_id(key)
order by key, o.estado = 'cancelada', o.creado_el;

insert into private.benefit_uses (id, local_id, kind, customer, points, cashback, card, stamps, reward, comanda_id, returned_at)
select b.key, c.local_id, case when web.id is not null then 'web' else coalesce(l.kind, case
    when b.reward is not null then 'prize' when b.card is not null then 'free_menu' when b.cashback > 0 then 'cashback'
    else 'prize' end) end,
  b.customer, greatest(0, b.points), greatest(0, b.cashback), b.card, greatest(0, b.stamps), b.reward, coalesce(web.id, l.id),
  b.returned_at
from private.club_benefits b join public.clientes c on c.id = b.customer
  left join public.comandas web on web.local_id = c.local_id and web.idempotency_key = b.key::text and web.tipo <> 'Mesa'
  left join lies_on l on l.key = b.key and l.local_id = c.local_id;

insert into private.benefit_uses (id, local_id, kind, gift_card, comanda_id, seating, is_spent)
select t.canje, t.local_id, case when t.tipo_regalo = 'plato_gratis' then 'dish' else 'discount' end, t.id, l.id,
  coalesce(m.sesion_actual_id, p.mesa_sesion_id), p.id is not null
from public.tarjetas_regalo t
  left join lies_on l on l.key = t.canje and l.local_id = t.local_id
  left join public.mesas m on m.local_id = t.local_id and m.tipo_descuento = t.canje::text
  left join lateral (select id, mesa_sesion_id from public.pagos
    where local_id = t.local_id and datos_cliente ->> 'canje' = t.canje::text limit 1) p on true
where t.canje is not null on conflict do nothing;

insert into private.benefit_uses (id, local_id, kind, gift_card, money, payment, returned_at)
select gen_random_uuid(), p.local_id, 'money', t.id, greatest(0, p.importe + case when p.tipo_pago in ('takeaway', 'domicilio') then 0
    else coalesce((p.datos_cliente ->> 'propina')::numeric, 0) end), p.id, p.anulado_el
from public.pagos p join public.tarjetas_regalo t on t.local_id = p.local_id and t.id::text = p.datos_cliente ->> 'tarjeta_regalo';

drop table private.club_benefits;
alter table public.tarjetas_regalo drop canje, add pago_id uuid references public.pagos on delete set null;
create index on public.tarjetas_regalo (pago_id);
update public.tarjetas_regalo t set pago_id = p.id from public.pagos p
where p.local_id = t.local_id and p.tipo_pago = 'giftcard' and p.idempotency_key = 'giftcard_' || t.id;

-- who has paid with the own phone
alter table public.pagos add socio_id uuid,
  add foreign key (socio_id, local_id) references public.clientes (id, local_id) on delete set null (socio_id);
create index on public.pagos (socio_id) where socio_id is not null;
update public.pagos p set socio_id = c.id from public.clientes c
where p.metodo_pago = 'Tarjeta (QR)' and c.local_id = p.local_id and c.id::text = p.datos_cliente ->> 'socio_id';

-- with the id of a web order everybody gets its receipt, and cooks read it here
update public.comandas set idempotency_key = encode(sha256(convert_to(idempotency_key, 'UTF8')), 'hex')
where tipo <> 'Mesa' and datos_cliente ->> 'canal_reparto' = 'web';
update public.pagos set idempotency_key = encode(sha256(convert_to(idempotency_key, 'UTF8')), 'hex')
where metodo_pago = 'Tarjeta (Web)';
