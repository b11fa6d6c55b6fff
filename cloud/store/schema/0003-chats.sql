-- When somebody's chats have last changed. Whoever changes them next waits here for the one before him to end, and gets a
-- later time: so the changes have an order, and a device can ask for those that came after the last one it knows.
create table chat_turns (uid text primary key, at numeric not null);
