-- Whether a question may go on after so many milliseconds; the embedded database has its own answer.
create function in_time(ms int) returns boolean language sql volatile parallel safe as $$ select true $$;
