/** The friend list of the messages tab, which is paged from memory. */
import { da } from '#app/common/data/da.ts'
import type { List } from './list.ts'

/** Shows as many friends as the pages so far hold; "more" adds a page. */
export function showFriends(list: List, step?: 'more') {
  const { fa } = list
  const friends = da.friendList || []
  if (step && friends.length > fa.page * fa.pageSize) fa.page++
  list.tbData = friends.slice(0, fa.page * fa.pageSize)
  list.isLoad = friends.length > fa.page * fa.pageSize ? 'more' : 'noMore'
}
