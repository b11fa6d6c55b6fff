-- What the user was told when the record was stored or deleted: if the answer gets lost, the phone asks for it again.
alter table form_keys add column messages text[] not null default '{}';
