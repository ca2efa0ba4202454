-- What pages were to hear a moment ago they read when they come back.
delete from private.changes;
alter table private.changes add place text not null;
drop index private.changes_transaction_id_idx;
create index on private.changes (transaction_id, id);
