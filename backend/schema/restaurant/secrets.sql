-- Keys of outside services. A page writes them into their usual columns; they are kept here instead, and the
-- column says only that there is one. Nothing but the server's own functions reads them.

create table private.secrets (
  -- a new restaurant may bring its keys with it
  local_id uuid references public.locales on delete cascade deferrable initially deferred,
  name text,
  value text not null,
  primary key (local_id, name)
);

/** Puts a secret away and answers what the page may see in its place: dots when one is stored, else ''.
    Dots that come back, or nothing at all, leave the stored secret as it is; '' removes it. */
create function private.put_away(restaurant uuid, secret text, given text) returns text
  language plpgsql set search_path = '' as $$
begin
  if trim(given) = '' then
    delete from private.secrets where local_id = restaurant and name = secret;
  elsif given <> '••••••••' then
    -- services show their keys covered, and such a copy would take the place of one that works
    if private.is_visitors_demo(restaurant) then
      raise 'En la demostración no se guardan claves de verdad.';
    end if;
    if trim(given) ~ '[^!-~]|\*' then
      raise 'Esa clave no está entera: tiene espacios o signos que la tapan. Cópiala otra vez.';
    end if;
    insert into private.secrets (local_id, name, value) values (restaurant, secret, trim(given))
    on conflict (local_id, name) do update set value = excluded.value;
  end if;
  return case when exists (select from private.secrets where local_id = restaurant and name = secret)
    then '••••••••' else '' end;
end $$;

create function private.put_ai_keys_away() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  new.openrouter_api_key := private.put_away(new.local_id, 'openrouter_api_key', new.openrouter_api_key);
  new.gemini_api_key := private.put_away(new.local_id, 'gemini_api_key', new.gemini_api_key);
  return new;
end $$;
create trigger put_ai_keys_away before insert or update on public.ai_config
  for each row execute function private.put_ai_keys_away();

/** The key at the card provider, and the secret with which it signs what it tells by itself. */
create function private.put_card_keys_away() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  payments jsonb := coalesce(new.config_impresoras -> 'integraciones', '{}');
  secret text;
  shown text;
  before text;
begin
  foreach secret in array array['stripe_key', 'stripe_webhook_secret'] loop
    select value into before from private.secrets where local_id = new.id and name = secret;
    shown := private.put_away(new.id, secret, payments ->> secret);
    if before is distinct from (select value from private.secrets where local_id = new.id and name = secret) then
      perform access.must_own(new.id);
      -- it was said of the key before
      payments := payments - 'stripe_fallo';
    end if;
    if payments ? secret or shown <> '' then
      payments := payments || jsonb_build_object(secret, shown);
      new.config_impresoras := new.config_impresoras || jsonb_build_object('integraciones', payments);
    end if;
  end loop;
  return new;
end $$;
create trigger put_card_keys_away before insert or update of config_impresoras on public.locales
  for each row execute function private.put_card_keys_away();
