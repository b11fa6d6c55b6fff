import { watch } from 'vue'
import type { Life } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'

const isThere = {
  routes: () => da.appOk || da.pageRout.length > 0,
  user: () => da.uid !== '',
  company: () => Boolean(da.groupInfo && da.groupInfo._id),
}

/** Runs a page's next step as soon as the state that it needs is there. Stops waiting when the page closes. */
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
