-- Colours, icons and addresses are nothing else. What was something else gets the usual one, or none.
do $$
declare
  colour text := $check$%I ~* '^#[0-9a-f]{6}$'$check$;
  icon text := $check$%I ~ '^[a-z0-9_]*$'$check$;
  picture text := $check$%I ~ '^(https?://|/|data:image/|$)'$check$;
  rule record;
begin
  for rule in select * from (values
    ('locales', 'logo_url', picture, null),
    ('locales', 'color_primario', $check$%I ~* '^(#[0-9a-f]{6})?$'$check$, null),
    ('employees', 'foto_url', picture, null),
    ('kds_stations', 'icono', icon, 'local_fire_department'),
    ('kds_stations', 'color', colour, '#f97316'),
    ('categorias', 'color', colour, null),
    ('categorias', 'icono', icon, null),
    ('productos', 'imagen_url', picture, ''),
    ('menu_items', 'imagen_libre', picture, null),
    ('canales_reparto', 'color', colour, '#8b5cf6'),
    ('comensales', 'color_asignado', colour, null),
    ('facturas_gastos', 'archivo_url', $check$%I ~ '^(https?://|/|$)'$check$, null)
  ) as rules (of, name, must, usual) loop
    execute format('update public.%I set %I = %L where not (%s)',
      rule.of, rule.name, rule.usual, format(rule.must, rule.name));
    execute format('alter table public.%I add check (%s)', rule.of, format(rule.must, rule.name));
  end loop;
end $$;
