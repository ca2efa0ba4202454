-- Work that runs by itself, whoever is there. What each job does stands with its tables.

create table private.set_aside (
  job text,
  -- what the job does one by one: mostly restaurants
  subject text,
  reason text not null,
  failures integer not null default 1,
  since timestamptz not null default now(),
  again_at timestamptz not null,
  primary key (job, subject)
);
comment on table private.set_aside is 'Work that fails, and when it is tried again. It leaves once it has succeeded.';
