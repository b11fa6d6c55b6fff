-- When each user's chats have last changed. A transaction that changes them locks his row and gets a later time. So the
-- changes have an order, and a device can ask for those after the last one that it knows.
create table chat_turns (uid text primary key, at numeric not null);
