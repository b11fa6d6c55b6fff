-- Whether a query may go on after so many milliseconds. On a server it always may. In the embedded database the start
-- replaces this function by one that looks at the clock.
create function in_time(ms int) returns boolean language sql volatile parallel safe as $$ select true $$;
