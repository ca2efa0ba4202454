-- What has changed since somebody last looked.
create unlogged table private.changes_kept (since timestamptz not null default now());
drop index private.changes_transaction_id_id_idx;
create index on private.changes (place, transaction_id, id);
