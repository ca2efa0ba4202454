-- The contracts of the sales reps. Each has one, which waits until it is signed, and then stays as it is.

create table public.comercial_contratos (
  id uuid primary key default gen_random_uuid(),
  comercial_id uuid not null unique references public.comerciales on delete cascade,
  -- all of this comes with the signature
  contenido_html text,
  hash_documento text,
  firmado_el timestamptz,
  nombre_completo text,
  nif_dni text,
  direccion text,
  telefono text,
  iban text,
  firma_imagen_base64 text,
  firma_ip text,
  firma_user_agent text
);
comment on column public.comercial_contratos.contenido_html is 'The text as it was signed. Until then the template of today holds.';
alter table public.comercial_contratos enable row level security;

create function private.prepare_contract() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.comercial_contratos (comercial_id) values (new.id);
  return null;
end $$;
create trigger prepare_contract after insert on public.comerciales
  for each row execute function private.prepare_contract();

create table private.templates (name text primary key, content text not null);
comment on table private.templates is 'Texts of the service as it was started last, its company''s data in them.';

create function private.keep_template(name text, content text) returns void language sql set search_path = '' as $$
  insert into private.templates (name, content) values (name, content) on conflict on constraint templates_pkey do update set content = excluded.content
$$;

-- ---------------------------------------------------------------- the text

create function private.as_markup(words text) returns text language sql immutable set search_path = '' as $$
  select replace(replace(replace(replace(words, '&', '&amp;'), '<', '&lt;'), '>', '&gt;'), '"', '&quot;')
$$;

/** The contract that a rep would sign today. */
create function private.contract_text(rep uuid) returns text language sql stable set search_path = '' as $$
  select replace(replace(replace(t.content,
    '{{nombre}}', private.as_markup(c.nombre)),
    '{{email}}', private.as_markup(c.email)),
    '{{niveles}}', (select string_agg(format('<li>%s: desde %s %s, el %s %%.</li>', nivel, desde,
      case desde when 1 then 'restaurante' else 'restaurantes' end, porcentaje), '' order by desde) from private.rep_levels()))
  from private.templates t, public.comerciales c where t.name = 'contrato comercial' and c.id = rep
$$;

/** A contract with its text and the mark of this text. */
create function private.contract_of(rep uuid) returns public.comercial_contratos
  language plpgsql stable set search_path = '' as $$
declare contract public.comercial_contratos;
begin
  select * into contract from public.comercial_contratos where comercial_id = rep;
  if contract.firmado_el is null then
    contract.contenido_html := private.contract_text(rep);
    contract.hash_documento := private.hash(contract.contenido_html);
  end if;
  return contract;
end $$;

-- ---------------------------------------------------------------- the rep

/** A rep on leave may still sign, to be paid for what was earned before. */
create function public.comercial_get_my_contrato() returns public.comercial_contratos
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_be_rep(access.rep(true), true);
  return private.contract_of(access.rep(true));
end $$;

/**
 * Signs the text that the rep has read, known by its `hash_documento`. A contract that is signed stays as it is: signing is
 * idempotent.
 */
create function public.comercial_sign_contrato(
  p_firma_b64 text, p_nombre text, p_nif text, p_direccion text, p_iban text, p_telefono text, p_user_agent text, p_hash_documento text
) returns public.comercial_contratos language plpgsql security definer set search_path = '' as $$
declare
  rep uuid := access.rep(true);
  contract public.comercial_contratos;
begin
  perform private.must_be_rep(rep, true);
  perform from public.comercial_contratos where comercial_id = rep for update;
  contract := private.contract_of(rep);
  if contract.firmado_el is not null then return contract; end if;
  if contract.hash_documento is distinct from p_hash_documento then
    raise 'El contrato ha cambiado mientras lo leías. Vuelve a abrirlo y léelo antes de firmar.' using detail = 'contract_changed';
  end if;
  -- in a service that is tried out nobody is bound by it
  if contract.contenido_html like '%[falta el ajuste %'
    and not exists (select from private.customers where es_demo and eliminado_el is null)
  then
    raise 'Al contrato le faltan datos de la empresa. Avisa a quien administra el servicio.';
  end if;
  -- what is missing altogether is null here, and so is every comparison with it
  if (length(trim(p_nombre)) between 3 and 200 and length(trim(p_nif)) between 5 and 20
    and length(concat(p_direccion, p_iban, p_telefono)) <= 500) is not true
  then
    raise check_violation using message = 'Revisa tus datos: el nombre completo y el NIF son obligatorios.';
  end if;
  if private.is_drawing(p_firma_b64) is not true then
    raise check_violation using message = 'La firma no se ha podido leer. Bórrala y firma otra vez.';
  end if;
  update public.comercial_contratos set contenido_html = contract.contenido_html, hash_documento = contract.hash_documento,
    firmado_el = now(), nombre_completo = trim(p_nombre), nif_dni = upper(trim(p_nif)), direccion = nullif(trim(p_direccion), ''),
    telefono = nullif(trim(p_telefono), ''), iban = nullif(upper(regexp_replace(p_iban, '\s', '', 'g')), ''),
    firma_imagen_base64 = p_firma_b64, firma_ip = nullif(private.source(), ''), firma_user_agent = left(p_user_agent, 500)
  where comercial_id = rep returning * into contract;
  return contract;
end $$;

/** Whether it is a PNG, written as an address, of the size that a signature has. */
create function private.is_drawing(address text) returns boolean
  language plpgsql immutable set search_path = '' as $$
begin
  return address like 'data:image/png;base64,%' and length(address) between 100 and 400000
    and left(encode(decode(split_part(address, ',', 2), 'base64'), 'hex'), 16) = '89504e470d0a1a0a';
exception when invalid_parameter_value then return false;
end $$;

/** Commissions are paid to those who have signed. */
create function public.comercial_can_cobrar_comisiones() returns boolean
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_be_rep(access.rep(true), true);
  return exists (select from public.comercial_contratos where comercial_id = access.rep(true) and firmado_el is not null);
end $$;

-- ---------------------------------------------------------------- the operator

create function public.superadmin_get_contratos() returns table (
  contrato_id uuid, comercial_nombre text, comercial_email text, firmado_el timestamptz, nif_dni text, iban text)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return query select k.id, c.nombre, c.email, k.firmado_el, k.nif_dni, k.iban
    from public.comercial_contratos k join public.comerciales c on c.id = k.comercial_id order by c.nombre;
end $$;

create function public.superadmin_get_contrato_full(p_contrato_id uuid) returns public.comercial_contratos
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.must_operate();
  return private.contract_of((select comercial_id from public.comercial_contratos where id = p_contrato_id));
end $$;

grant execute on function public.comercial_get_my_contrato, public.comercial_sign_contrato,
  public.comercial_can_cobrar_comisiones, public.superadmin_get_contratos, public.superadmin_get_contrato_full to zantivo_account;
