-- Whether a query may go on: on a PostgreSQL server always, in the embedded database for `ms` milliseconds. For that one
-- the start replaces this function by one that looks at the clock.
create function in_time(ms int) returns boolean language sql volatile parallel safe as $$ select true $$;
