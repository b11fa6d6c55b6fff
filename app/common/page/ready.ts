import { watch } from 'vue'
import type { Life } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'

const isLoaded = {
  routes: () => da.appOk || da.pageRout.length > 0,
  user: () => da.uid !== '',
  company: () => Boolean(da.groupInfo && da.groupInfo._id),
}

/** Runs `step` as soon as the app has loaded what `needs` names. If the page closes first, `step` never runs. */
export function ready(life: Life, needs: keyof typeof isLoaded, step: () => void) {
  const isReady = isLoaded[needs]
  if (isReady()) return step()
  const stop = watch(isReady, (now) => {
    if (!now) return
    stop()
    step()
  })
  life.onEnd(stop)
}
