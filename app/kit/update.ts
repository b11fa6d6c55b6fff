/** A newer package of the app: the phone fetches it, and hands none but the app's own to its installer. */
import { askPhone, onPhone } from './bridge.ts'
import { fullAddress } from './files.ts'

export interface Installation {
  /** Resolves when the phone's installer has taken over, or the download was stopped; its error is for people. */
  done: Promise<void>
  stop: () => void
}

const STOPPED = 'STOPPED'
const reasons: Record<string, string> = { FOREIGN: '安装包不是本应用的，没有安装' }

/** `progress` hears how many per cent have arrived. */
export function installPackage(address: string, progress: (percent: number) => void): Installation {
  const stopHearing = onPhone('Update', 'progress', ({ percent }) => progress(percent))
  let stop = () => {}
  // a phone whose network is gone hears of it only when that has been silent for long
  const stopped = new Promise<void>((resolve) => (stop = resolve))
  const failed = ({ code }: { code: string }) => {
    if (code !== STOPPED) throw new Error(reasons[code] ?? '下载失败，请检查网络！')
  }
  const installed = askPhone('Update', 'install', { address: fullAddress(address) }).catch(failed)
  return {
    done: Promise.race([installed, stopped]).finally(stopHearing),
    stop() {
      void askPhone('Update', 'stop')
      stop()
    },
  }
}
