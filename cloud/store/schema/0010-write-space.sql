-- What each account has written in records on the day on which it wrote last.
create table write_space (
  uid text primary key,
  day numeric not null,
  bytes numeric not null
);
