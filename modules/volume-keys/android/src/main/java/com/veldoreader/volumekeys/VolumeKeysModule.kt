package com.veldoreader.volumekeys

import android.view.KeyEvent
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** While the app listens, the volume keys are told to it and do not change the volume. */
class VolumeKeysModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("VolumeKeys")

    Events("press")

    OnStartObserving {
      listening = this@VolumeKeysModule
    }

    OnStopObserving {
      listening = null
    }

    OnDestroy {
      listening = null
    }
  }

  companion object {
    @Volatile
    private var listening: VolumeKeysModule? = null

    /** Called by the activity before any view gets the key, since an open book keeps its keys for itself. */
    fun take(event: KeyEvent): Boolean {
      val module = listening ?: return false
      val key = when (event.keyCode) {
        KeyEvent.KEYCODE_VOLUME_UP -> "up"
        KeyEvent.KEYCODE_VOLUME_DOWN -> "down"
        else -> return false
      }
      // While a key is held down, the system repeats it.
      if (event.action == KeyEvent.ACTION_DOWN && event.repeatCount == 0) {
        module.sendEvent("press", mapOf("key" to key))
      }
      return true
    }
  }
}
