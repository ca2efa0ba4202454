-- Takes down all that holds no data: triggers, access rules, views, functions, comments and the callers' rights.
-- The schema's files put it up again as they have it now. A function that a column, a check or an index needs stays,
-- and is replaced. What others have added to the database under their own name is left alone.
do $$
declare
  ours regnamespace[] := '{public,private,access}';
  me oid := (select oid from pg_roles where rolname = current_user);
  callers text := (select string_agg(quote_ident(rolname), ', ') from pg_roles
    where rolname like 'zantivo\_%' and not rolcanlogin);
  command text;
begin
  for command in
    select format('drop trigger %I on %s', tgname, tgrelid::regclass)
    from pg_trigger join pg_class c on c.oid = tgrelid
    where relnamespace = any (ours) and relowner = me and not tgisinternal
  union all
    select format('drop policy %I on %s', polname, polrelid::regclass)
    from pg_policy join pg_class c on c.oid = polrelid
    where relnamespace = any (ours) and relowner = me
  loop execute command; end loop;

  -- those that take or answer the rows of a view would hold it
  select 'drop routine ' || string_agg(distinct f.oid::regprocedure::text, ', ') into command
  from pg_proc f
  join pg_depend d on d.classid = 'pg_proc'::regclass and d.objid = f.oid and d.refclassid = 'pg_type'::regclass
  join pg_type t on t.oid = d.refobjid
  join pg_class c on c.reltype in (t.oid, t.typelem)
  where pronamespace = any (ours) and proowner = me and relnamespace = any (ours) and relowner = me and relkind = 'v';
  if command is not null then execute command; end if;

  select 'drop view ' || string_agg(oid::regclass::text, ', ') into command from pg_class c
  where relnamespace = any (ours) and relowner = me and relkind = 'v'
    and not exists (select from pg_depend where classid = 'pg_class'::regclass and objid = c.oid and deptype = 'e');
  if command is not null then execute command; end if;

  select 'drop routine ' || string_agg(oid::regprocedure::text, ', ') into command from pg_proc f
  where pronamespace = any (ours) and proowner = me
    and not exists (select from pg_depend where classid = 'pg_proc'::regclass and objid = f.oid and deptype = 'e')
    and not exists (select from pg_depend
      where refclassid = 'pg_proc'::regclass and refobjid = f.oid and classid <> 'pg_proc'::regclass);
  if command is not null then execute command; end if;

  for command in
    select case objsubid when 0 then format('comment on table %s is null', c.oid::regclass)
      else format('comment on column %s.%I is null', c.oid::regclass, attname) end
    from pg_description join pg_class c on c.oid = objoid
      left join pg_attribute on attrelid = objoid and attnum = objsubid
    where classoid = 'pg_class'::regclass and relnamespace = any (ours) and relowner = me and relkind = 'r'
  union all
    select format('revoke all on %s in schema public, private, access from public, %s', things, callers)
    from unnest('{all tables,all sequences,all routines}'::text[]) things
  union all
    select format('revoke all on schema public, private, access from public, %s', callers)
  loop execute command; end loop;
end $$;
