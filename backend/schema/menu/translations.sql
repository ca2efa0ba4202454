-- Texts of the menu still to be translated. The function translate-carta does it, some at a time.

/** The texts of a restaurant's menu that have no translation into a language yet, under the names that theirs will have.
    The first that diners see come first. */
create function private.untranslated(restaurant uuid, language text)
  returns table (tabla text, id uuid, textos jsonb)
  language sql stable set search_path = '' as $$
  select 'categorias', c.id, jsonb_build_object('nombre', c.nombre)
  from public.categorias c
  where c.local_id = restaurant and not c.traducciones ? language and trim(c.nombre) <> ''
  union all
  select 'productos', p.id, jsonb_build_object('nombre', p.nombre, 'descripcion', p.descripcion)
  from public.productos p
  where p.local_id = restaurant and not p.traducciones ? language
  union all
  select 'menus', m.id, jsonb_build_object('nombre', m.nombre, 'descripcion', coalesce(m.descripcion, ''))
  from public.menus m
  where m.local_id = restaurant and not m.traducciones ? language and trim(m.nombre) <> ''
  union all
  select 'menu_pases', c.id, jsonb_build_object('nombre', c.nombre)
  from public.menu_pases c
  where c.local_id = restaurant and not c.traducciones ? language and trim(c.nombre) <> ''
  union all
  select 'menu_items', i.id, jsonb_build_object('nombre_libre', i.nombre_libre)
  from public.menu_items i
  where i.local_id = restaurant and not i.traducciones ? language and trim(i.nombre_libre) <> ''
$$;

/** Stores translations, [{tabla, id, textos, traducidos}], of those texts that are still the ones that were translated.
    Answers how many of each table. */
create function private.store_translations(restaurant uuid, language text, texts jsonb) returns jsonb
  language plpgsql set search_path = '' as $$
declare
  named text;
  stored integer;
  counts jsonb := '{}';
begin
  foreach named in array array['productos', 'categorias', 'menus', 'menu_pases', 'menu_items'] loop
    -- a text that is being changed right now is compared when that is done
    execute format('select from public.%I where local_id = $1 and id in (
        select id from jsonb_to_recordset($2) sent (tabla text, id uuid) where tabla = %1$L) order by id for update', named)
      using restaurant, texts;
    execute format('update public.%I t
        set traducciones = t.traducciones || jsonb_build_object($2, sent.traducidos)
        from jsonb_to_recordset($3) sent (tabla text, id uuid, textos jsonb, traducidos jsonb),
          private.untranslated($1, $2) now
        where sent.tabla = %1$L and t.id = sent.id
          and now.tabla = sent.tabla and now.id = sent.id and now.textos = sent.textos', named)
      using restaurant, language, texts;
    get diagnostics stored = row_count;
    counts := counts || jsonb_build_object(named, stored);
  end loop;
  return counts;
end $$;

/** How many texts each language that the restaurant offers still lacks: {en: 12, fr: 0}. */
create function public.carta_por_traducir(p_local_id uuid) returns jsonb
  language sql stable security definer set search_path = '' as $$
  select access.must_work_for(p_local_id, 'Manager');
  select coalesce(jsonb_object_agg(language, (select count(*) from private.untranslated(p_local_id, language))), '{}')
  from public.locales l, unnest(l.idiomas_carta) language
  where l.id = p_local_id and language <> 'es'
$$;
grant execute on function public.carta_por_traducir to zantivo_account, zantivo_staff;

/** The stand-in translates a text by putting the language's code behind it: "Paella [en]". With its first key the
    restaurant gets a real translator, for whom these texts are still to be done. */
create function private.forget_trial_translations() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  named text;
begin
  foreach named in array array['productos', 'categorias', 'menus', 'menu_pases', 'menu_items'] loop
    execute format($sql$update public.%I set traducciones = traducciones - array(
          select language from jsonb_each(traducciones) given (language, texts)
          where coalesce(texts ->> 'nombre', texts ->> 'nombre_libre') like '%% [' || language || ']')
        where local_id = $1 and traducciones::text ~ ' \[[a-z]{2}\]"'$sql$, named)
      using new.local_id;
  end loop;
  return null;
end $$;
create trigger forget_trial_translations after insert or update of openrouter_api_key on public.ai_config
  for each row when (new.openrouter_api_key <> '') execute function private.forget_trial_translations();

/** A text of the menu in a language; what nobody has translated stays Spanish. */
create function private.translated(texts jsonb, language text, field text, spanish text) returns text
  language sql immutable as $$
  select coalesce(nullif(texts -> language ->> field, ''), spanish)
$$;

/** The menu for diners, in the language in which they read it: {dishes, setMenus}, also those menus whose hours are over. */
create function private.menu_in_words(restaurant uuid, language text) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'dishes', (select coalesce(jsonb_agg(jsonb_build_object(
        'id', id, 'nombre', private.translated(traducciones, language, 'nombre', nombre), 'precio_base', price,
        'descripcion', left(private.translated(traducciones, language, 'descripcion', descripcion), 200),
        'alergenos', alergenos, 'productos_relacionados', productos_relacionados) order by nombre, id), '[]')
      from public.productos p, private.as_it_comes(p) where local_id = restaurant and activo and not solo_menus),
    'setMenus', (select coalesce(jsonb_agg(jsonb_build_object(
        'nombre', private.translated(traducciones, language, 'nombre', nombre), 'precio', precio_base,
        'franjas_horarias', franjas_horarias, 'pases', (
          select string_agg(private.translated(c.traducciones, language, 'nombre', c.nombre) || ': ' || coalesce((
              select string_agg(coalesce(private.translated(i.traducciones, language, 'nombre_libre', nullif(i.nombre_libre, '')),
                private.translated(p.traducciones, language, 'nombre', p.nombre)), ', ' order by i.posicion)
              from public.menu_items i left join public.productos p on p.id = i.producto_id and p.activo
              where i.pase_id = c.id), ''), ' | ' order by c.orden)
          from public.menu_pases c where c.menu_id = m.id)) order by orden, creado_el), '[]')
      from public.menus m where local_id = restaurant and activo and not solo_camarero))
$$;

/** A translation belongs to the text it was made from: a new text starts without any. */
create function private.drop_translations() returns trigger language plpgsql set search_path = '' as $$
begin
  new.traducciones := '{}';
  return new;
end $$;

create trigger drop_translations before update on public.productos for each row
  when ((old.nombre, old.descripcion) is distinct from (new.nombre, new.descripcion) and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.categorias for each row
  when (old.nombre <> new.nombre and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.menus for each row
  when ((old.nombre, old.descripcion) is distinct from (new.nombre, new.descripcion) and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.menu_pases for each row
  when (old.nombre <> new.nombre and old.traducciones = new.traducciones)
  execute function private.drop_translations();
create trigger drop_translations before update on public.menu_items for each row
  when (old.nombre_libre is distinct from new.nombre_libre and old.traducciones = new.traducciones)
  execute function private.drop_translations();
