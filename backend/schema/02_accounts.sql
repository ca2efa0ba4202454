-- Accounts and sign-ins. Pages reach them only through the sign-in addresses of the server.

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
create index on private.sign_ins (employee_id);
create index on private.sign_ins (renewed_at);
comment on table private.sign_ins is 'One tab or device that is signed in. Signing out deletes it, and with it every token it gave.';

create table private.renewal_tokens (
  hash text primary key,
  sign_in_id uuid not null references private.sign_ins on delete cascade,
  made_at timestamptz not null default now(),
  spent_at timestamptz
);
create index on private.renewal_tokens (sign_in_id);

-- Links and codes sent by mail: to confirm an address, to set a new password, to sign in.
create table private.mailed_codes (
  hash text primary key,
  account_id uuid not null references private.accounts on delete cascade,
  purpose text not null check (purpose in ('confirm', 'recovery', 'email')),
  made_at timestamptz not null default now(),
  expires_at timestamptz not null
);
create index on private.mailed_codes (account_id);

-- Tries at passwords, PINs and codes, counted for all processes together.
create table private.tries (
  what text not null,
  who text not null,
  at timestamptz not null default now()
);
create index on private.tries (what, who, at);
