-- Whether a query may go on after so many milliseconds. In the embedded database the function gets another body.
create function in_time(ms int) returns boolean language sql volatile parallel safe as $$ select true $$;
