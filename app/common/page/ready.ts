import { watch } from 'vue'
import type { Life } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'

const isThere = {
  routes: () => da.appOk || da.pageRout.length > 0,
  user: () => da.uid !== '',
  company: () => Boolean(da.groupInfo && da.groupInfo._id),
}

/**
 * Runs a page's next step once the state it needs is there, however it came: the demo company is announced by no
 * event, a sign-in brings no route table event. Ends with the page.
 */
export function ready(life: Life, needs: keyof typeof isThere, step: () => void) {
  const there = isThere[needs]
  if (there()) return step()
  const stop = watch(there, (now) => {
    if (!now) return
    stop()
    step()
  })
  life.onEnd(stop)
}
