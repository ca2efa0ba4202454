-- sign ins

create table private.account_devices (
  account_id uuid references private.accounts on delete cascade,
  hash text,
  used_at timestamptz not null default now(),
  primary key (account_id, hash)
);
create index on private.account_devices (hash);

-- of the codes that an account has been mailed only one may stay, and each holds for minutes
delete from private.codes where purpose = 'email';
create unique index one_mailed_code on private.codes (account_id) where purpose = 'email';

-- nobody knows who made the PINs so far
alter table private.pins add known_to uuid[] not null default '{}';
