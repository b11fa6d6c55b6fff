-- These functions say whether a list has a wanted element. PostgreSQL plans a function only when it calls it. So a
-- query spends no time on planning them if no record has a list in the field.
create function holds_number(list jsonb, wanted numeric[]) returns boolean language sql immutable parallel safe as $$
  select exists (select from jsonb_array_elements(list) as e(element) where num(element) = any(wanted))
$$;

create function holds_text(list jsonb, part text) returns boolean language sql immutable parallel safe as $$
  select exists (
    select from jsonb_array_elements(list) as e(element)
    where jsonb_typeof(element) in ('string', 'number') and strpos(lower(element #>> '{}'), part) > 0
  )
$$;

create function holds_range(list jsonb, comparison text, bound numeric) returns boolean language sql immutable parallel safe as $$
  select exists (
    select from jsonb_array_elements(list) as e(element)
    where case comparison when '>' then num(element) > bound when '>=' then num(element) >= bound
      when '<' then num(element) < bound else num(element) <= bound end
  )
$$;

create function holds_value(list jsonb, wanted jsonb) returns boolean language sql immutable parallel safe as $$
  select exists (select from jsonb_array_elements(list) as e(element) where element = wanted)
$$;
