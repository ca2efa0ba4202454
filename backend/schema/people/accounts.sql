-- Accounts and sign-ins. Pages reach them only through the sign-in addresses of the server.

/** A word that nobody guesses, for tokens and links. Only its hash is stored. */
create function private.new_secret() returns text language sql set search_path = '' as $$
  select encode(sha256(uuid_send(gen_random_uuid()) || uuid_send(gen_random_uuid())), 'hex')
$$;

create function private.hash(secret text) returns text language sql immutable strict set search_path = '' as $$
  select encode(sha256(convert_to(secret, 'UTF8')), 'hex')
$$;

-- ---------------------------------------------------------------- accounts

create table private.accounts (
  id uuid primary key default gen_random_uuid(),
  email text not null unique check (email = lower(trim(email))),
  password_hash text,
  -- rights that are given by e-mail count from here on
  confirmed_at timestamptz,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
comment on column private.accounts.password_hash is 'Null for accounts that sign in with Google or by mailed code only.';

-- ---------------------------------------------------------------- sign-ins

create table private.sign_ins (
  id uuid primary key default gen_random_uuid(),
  -- an account's sign-in, or that of staff on a device of one restaurant
  account_id uuid references private.accounts on delete cascade,
  local_id uuid,
  -- null with a restaurant: its master PIN
  employee_id uuid,
  created_at timestamptz not null default now(),
  renewed_at timestamptz not null default now(),
  check ((account_id is null) <> (local_id is null))
);
create index on private.sign_ins (account_id);
create index on private.sign_ins (local_id, employee_id);
create index on private.sign_ins (renewed_at);
comment on table private.sign_ins is
  'One tab or device that is signed in. Deleting it ends every token it gave at once; signing out only takes its
   renewal tokens, so that a second tab on the same sign-in works on until its access token runs out.';

create table private.renewal_tokens (
  hash text primary key,
  sign_in_id uuid not null references private.sign_ins on delete cascade,
  spent_at timestamptz
);
create index on private.renewal_tokens (sign_in_id);

create function private.new_renewal_token(sign_in uuid) returns text
  language plpgsql set search_path = '' as $$
declare token text := private.new_secret();
begin
  insert into private.renewal_tokens (hash, sign_in_id) values (private.hash(token), sign_in);
  return token;
end $$;

/**
 * Signs an account in, or staff on a device of a restaurant. Answers the token with which a page goes on. Each person keeps more
 * sign-ins than tabs and devices; whoever makes them without end loses those that were used longest ago.
 */
create function private.start_sign_in(account uuid, restaurant uuid default null, employee uuid default null)
  returns text language plpgsql set search_path = '' as $$
declare sign_in uuid;
begin
  insert into private.sign_ins (account_id, local_id, employee_id) values (account, restaurant, employee)
  returning id into sign_in;
  delete from private.sign_ins where id in (
    select id from private.sign_ins
    where account_id = account or local_id = restaurant and employee_id is not distinct from employee
    order by renewed_at desc, id = sign_in desc offset 500);
  return private.new_renewal_token(sign_in);
end $$;

/**
 * Spends a renewal token for a new one, or answers null. A token that was spent a moment ago still counts: two tabs
 * may hold the same one, or the answer to the first try was lost on the way. A page that copied the token from
 * another gets a sign-in of its own, and the token stays good for the page that it belongs to.
 */
create function private.renew(token text, copied boolean default false) returns text
  language plpgsql set search_path = '' as $$
declare
  longest_ago timestamptz := now() - interval '5 minutes';
  mine private.sign_ins;
begin
  select s.* into mine from private.renewal_tokens t join private.sign_ins s on s.id = t.sign_in_id
  where t.hash = private.hash(token) and (t.spent_at is null or t.spent_at > longest_ago);
  if mine.id is null then return null; end if;
  if copied then return private.start_sign_in(mine.account_id, mine.local_id, mine.employee_id); end if;

  delete from private.renewal_tokens where sign_in_id = mine.id and spent_at < longest_ago;
  update private.renewal_tokens set spent_at = now() where hash = private.hash(token) and spent_at is null;
  update private.sign_ins set renewed_at = now() where id = mine.id;
  return private.new_renewal_token(mine.id);
end $$;

/**
 * Asked at the beginning of every request. Refuses a token whose sign-in was ended: its page must hear of it, not find
 * empty lists. Refuses a process that is older than the data: its page then asks another one.
 */
create function access.refuse_ended_sign_in() returns void
  language plpgsql stable security definer set search_path = '' as $$
declare
  sign_in uuid := access.claims() ->> 'session';
  process text := current_setting('application_name');
begin
  if process like 'zantivo%' and not exists (
    select from private.schema_version where process = 'zantivo ' || version
  ) then
    raise cannot_connect_now using message = 'Los datos son de una versión más nueva.';
  end if;
  if sign_in is not null and not exists (select from private.sign_ins where id = sign_in) then
    raise invalid_authorization_specification using message = 'Tu sesión ha terminado. Vuelve a entrar.';
  end if;
end $$;
grant execute on function access.refuse_ended_sign_in to zantivo_anon, zantivo_account, zantivo_staff;

/**
 * The person has shown that the account's address is theirs. Whoever made the account without showing it may be
 * somebody else, so the password and the sign-ins from before end here, and the ways into the restaurants made so far.
 */
create function private.prove_address(account uuid) returns void
  language plpgsql set search_path = '' as $$
begin
  update private.accounts set confirmed_at = now(), password_hash = null
  where id = account and confirmed_at is null;
  if found then
    delete from private.sign_ins where account_id = account;
    delete from private.account_devices where account_id = account;
    perform private.shut_managers_out(account);
  end if;
end $$;

/** The shared account is for all who try the demo on a site for others: none of them shuts the others out. */
create function private.is_shared(account uuid) returns boolean language sql stable set search_path = '' as $$
  select exists (select from private.keys where name = 'shared account' and value = account::text)
$$;

create function private.must_be_own_account(account uuid) returns void
  language plpgsql stable set search_path = '' as $$
begin
  if private.is_shared(account) then
    raise insufficient_privilege using
      message = 'La demostración es de todos: su contraseña y su PIN maestro no se cambian. Crea tu cuenta gratis.';
  end if;
end $$;

-- ---------------------------------------------------------------- devices

create table private.account_devices (
  account_id uuid references private.accounts on delete cascade,
  -- of a word that the device keeps
  hash text,
  used_at timestamptz not null default now(),
  primary key (account_id, hash)
);
create index on private.account_devices (hash);
comment on table private.account_devices is
  'Devices on which an account has signed in. Their tries are counted apart, so that strangers lock nobody out there.';

/** The account is signed in on a device. It keeps as many as a person uses. */
create function private.know_device(account uuid, device text) returns void
  language sql set search_path = '' as $$
  insert into private.account_devices (account_id, hash) values (account, private.hash(device))
  on conflict (account_id, hash) do update set used_at = now();
  delete from private.account_devices where account_id = account and hash in (
    select hash from private.account_devices where account_id = account order by used_at desc offset 20)
$$;

/** By what a device is counted at an account; null for one on which it has never signed in. */
create function private.known_device(address text, device text) returns text
  language sql stable set search_path = '' as $$
  select address || ' ' || d.hash
  from private.account_devices d join private.accounts a on a.id = d.account_id
  where a.email = address and d.hash = private.hash(device)
$$;

-- ---------------------------------------------------------------- codes

create table private.codes (
  hash text primary key,
  account_id uuid not null references private.accounts on delete cascade,
  -- links by mail to confirm an address and to set a new password, a code by mail, the way back from Google
  purpose text not null check (purpose in ('confirm', 'recovery', 'email', 'google')),
  expires_at timestamptz not null
);
create index on private.codes (account_id);
-- only the code that was mailed last counts: each further one would make guessing easier
create unique index one_mailed_code on private.codes (account_id) where purpose = 'email';
comment on table private.codes is 'Links and codes that sign in once, or confirm an address.';

-- ---------------------------------------------------------------- tries

create table private.tries (
  what text not null,
  who text not null,
  at timestamptz not null default now(),
  units integer not null default 1
);
create index on private.tries (what, who, at);
comment on table private.tries is
  'Tries at passwords, PINs and codes, and whatever else has a measure, counted for all processes together.';

/** Where the request comes from, as the server says it. */
create function private.source() returns text language sql stable set search_path = '' as $$
  select coalesce(current_setting('request.address', true), '')
$$;

/** Rate limit: counts a try, or `units` at once. False, and not counted, when that would be more than may be in that time. */
create function private.may_try(what text, who text, most integer, span interval, units integer default 1) returns boolean
  language plpgsql set search_path = '' as $$
begin
  -- without a lock all tries at the same moment would pass
  perform pg_advisory_xact_lock(hashtext(what || ' ' || who));
  if (select coalesce(sum(t.units), 0) + may_try.units > most from private.tries t
      where t.what = may_try.what and t.who = may_try.who and at > now() - span) then
    return false;
  end if;
  insert into private.tries (what, who, units) values (what, who, units);
  return true;
end $$;

/**
 * The same at a door that many share, under the name of all. When they have used it up, each place still has two tries: nobody
 * closes it for the others.
 */
create function private.may_try_with_all(what text, place text, everybody text, most integer, span interval) returns boolean
  language sql set search_path = '' as $$
  select private.may_try(what, everybody, most, span) or private.may_try(what, place || ' in a crowd', 2, span)
$$;

/** Takes the last try back: it was right. */
create function private.forgive_try(what text, who text) returns void language sql set search_path = '' as $$
  delete from private.tries where ctid = (
    select ctid from private.tries t where t.what = forgive_try.what and t.who = forgive_try.who
    order by at desc limit 1)
$$;

/**
 * Counts a mail to an address. Only a few go out in an hour, and none right after another: the last one to arrive is then
 * the one that holds.
 */
create function private.may_mail(kind text, who text) returns boolean
  language plpgsql set search_path = '' as $$
begin
  perform pg_advisory_xact_lock(hashtext(kind || ' ' || who));
  return not exists (
      select from private.tries t where t.what = kind and t.who = may_mail.who and at > now() - interval '20 seconds')
    and private.may_try(kind, who, 5, '1 hour');
end $$;

/** Ends the account's rate limit once its person is known, whatever others have tried meanwhile. */
create function private.forget_tries(address text) returns void language sql set search_path = '' as $$
  delete from private.tries
  where what in ('password', 'code', 'link by mail', 'code by mail') and split_part(who, ' ', 1) = address
$$;

-- ---------------------------------------------------------------- tidying up

/** Deletes expired rows, so much at a time. True while there may be more. */
create function private.tidy_sign_ins() returns boolean language sql set search_path = '' as $$
  with old_tries as (
    delete from private.tries where ctid = any (array(select ctid from private.tries
      where at < now() - case what when 'pin' then interval '30 days' else interval '1 day' end limit 10000))
    returning 1
  ), old_codes as (
    delete from private.codes where hash in (select hash from private.codes where expires_at < now() limit 10000)
    returning 1
  ), old_devices as (
    delete from private.account_devices where used_at < now() - interval '1 year' returning 1
  ), old_sign_ins as (
    delete from private.sign_ins where id in (select id from private.sign_ins s
      where renewed_at < now() - case when account_id is null then interval '30 days' else interval '180 days' end
        -- signed out, and the last access token has run out too
        or renewed_at < now() - interval '1 day'
          and not exists (select from private.renewal_tokens t where t.sign_in_id = s.id)
      limit 10000)
    returning 1
  )
  select 10000 in ((select count(*) from old_tries), (select count(*) from old_codes), (select count(*) from old_sign_ins))
$$;
