-- The version row tells more than a fingerprint.
delete from private.schema_version;
alter table private.schema_version add tables text not null, add change integer not null;

-- Rows name only things of their own restaurant. A name that led elsewhere is taken out.
alter table public.salones add unique (id, local_id);
alter table public.mesas add unique (id, local_id);
alter table public.mesa_sesiones add unique (id, local_id);
alter table public.categorias add unique (id, local_id);
alter table public.productos add unique (id, local_id);
alter table public.apertura_caja add unique (id, local_id);
alter table public.gastos_categorias add unique (id, local_id);
alter table public.gastos_recurrentes add unique (id, local_id);
do $$
declare link record;
begin
  for link in select * from (values
    ('categorias', 'parent_id', 'local_id', 'categorias'),
    ('productos', 'categoria_id', 'local_id', 'categorias'),
    ('menu_items', 'producto_id', 'local_id', 'productos'),
    ('menu_loyalty_cards', 'menu_id', 'restaurant_id', 'menus'),
    ('comandas', 'mesa_id', 'local_id', 'mesas'),
    ('comandas', 'sesion_id', 'local_id', 'mesa_sesiones'),
    ('reservas', 'mesa_id', 'local_id', 'mesas'),
    ('gastos_recurrentes', 'categoria_id', 'local_id', 'gastos_categorias'),
    ('facturas_gastos', 'categoria_id', 'local_id', 'gastos_categorias'),
    ('facturas_gastos', 'gasto_recurrente_id', 'local_id', 'gastos_recurrentes')
  ) as links (origin, name, restaurant, target) loop
    execute format('update public.%1$I o set %2$I = null where %2$I is not null
        and not exists (select from public.%4$I t where (t.id, t.local_id) = (o.%2$I, o.%3$I))',
      link.origin, link.name, link.restaurant, link.target);
    execute format('alter table public.%1$I drop constraint %1$s_%2$s_fkey,
        add foreign key (%2$I, %3$I) references public.%4$I (id, local_id) on delete set null (%2$I)',
      link.origin, link.name, link.restaurant, link.target);
  end loop;
end $$;

update public.mesas m set salon_id = null
where salon_id is not null and not exists (select from public.salones where (id, local_id) = (m.salon_id, m.local_id));
alter table public.mesas drop constraint mesas_salon_id_fkey,
  add foreign key (salon_id, local_id) references public.salones (id, local_id) on delete cascade;
-- the rules have always kept withdrawals and closings with their till
alter table public.retiradas_caja drop constraint retiradas_caja_apertura_id_fkey,
  add foreign key (apertura_id, local_id) references public.apertura_caja (id, local_id) on delete cascade;
alter table public.cierre_caja drop constraint cierre_caja_apertura_id_fkey,
  add foreign key (apertura_id, local_id) references public.apertura_caja (id, local_id);
