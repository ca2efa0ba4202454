-- Mails of restaurants are counted with the tries.
drop table private.mails_of_day;
-- The restaurant that the service itself made to be tried out.
update public.locales set es_demo = true where id = '11111111-1111-4111-8111-111111111111';
