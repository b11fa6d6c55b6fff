package office.phone;

import android.Manifest;
import android.content.ActivityNotFoundException;
import android.content.ContentResolver;
import android.content.ContentValues;
import android.content.Context;
import android.content.Intent;
import android.net.Uri;
import android.os.Build;
import android.os.PowerManager;
import android.provider.MediaStore;
import androidx.core.content.ContextCompat;
import com.getcapacitor.PermissionState;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import com.getcapacitor.annotation.Permission;
import com.getcapacitor.annotation.PermissionCallback;
import java.io.File;
import java.io.FileInputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;

/** What the app asks of an Android phone beyond the ready-made plugins. */
@CapacitorPlugin(
    name = "Phone",
    permissions = @Permission(alias = PhonePlugin.ALBUM, strings = { Manifest.permission.WRITE_EXTERNAL_STORAGE })
)
public class PhonePlugin extends Plugin {

    static final String ALBUM = "album";

    private PowerManager.WakeLock awake;

    /** The processor goes on while the screen is off, for as long as the app runs. */
    @PluginMethod
    public void stayAwake(PluginCall call) {
        if (awake == null) {
            PowerManager power = (PowerManager) getContext().getSystemService(Context.POWER_SERVICE);
            awake = power.newWakeLock(PowerManager.PARTIAL_WAKE_LOCK, "ANY_NAME");
            awake.acquire();
        }
        call.resolve();
    }

    /** Plays one of the app's tracks for as long as the app runs, also behind other apps. */
    @PluginMethod
    public void playOn(PluginCall call) {
        try {
            Intent service = new Intent(getContext(), PlayService.class);
            service.putExtra(PlayService.TRACK, "public" + call.getString("address"));
            ContextCompat.startForegroundService(getContext(), service);
            call.resolve();
        } catch (IllegalStateException behindOthersAlready) {
            call.reject(behindOthersAlready.getMessage());
        }
    }

    /** Shows a file with whatever app the phone has for it. */
    @PluginMethod
    public void open(PluginCall call) {
        File file = fileOf(call);
        // the file may come from another user, who must not get an app onto this phone
        if (Files.typeOf(file).equals(Files.PACKAGE)) {
            call.reject("packages are not opened");
            return;
        }
        try {
            getActivity().startActivity(Files.view(getContext(), file));
            call.resolve();
        } catch (ActivityNotFoundException | IllegalArgumentException error) {
            call.reject(error.getMessage());
        }
    }

    /** Up to Android 10 an app may add pictures to the album only if the user permits it. */
    @PluginMethod
    public void saveToAlbum(PluginCall call) {
        if (Build.VERSION.SDK_INT <= Build.VERSION_CODES.Q && getPermissionState(ALBUM) != PermissionState.GRANTED) {
            requestPermissionForAlias(ALBUM, call, "albumAnswered");
        } else {
            addToAlbum(call);
        }
    }

    @PermissionCallback
    private void albumAnswered(PluginCall call) {
        if (getPermissionState(ALBUM) == PermissionState.GRANTED) addToAlbum(call);
        else call.reject("the album is not allowed");
    }

    private void addToAlbum(PluginCall call) {
        ContentValues about = new ContentValues();
        about.put(MediaStore.Images.Media.DISPLAY_NAME, call.getString("name"));
        about.put(MediaStore.Images.Media.MIME_TYPE, call.getString("type"));
        ContentResolver album = getContext().getContentResolver();
        Uri place = album.insert(MediaStore.Images.Media.EXTERNAL_CONTENT_URI, about);
        if (place == null) {
            call.reject("the album takes no picture");
            return;
        }
        try (InputStream from = new FileInputStream(fileOf(call)); OutputStream to = album.openOutputStream(place)) {
            Files.copy(from, to);
            call.resolve();
        } catch (IOException error) {
            album.delete(place, null, null);
            call.reject(error.getMessage());
        }
    }

    private static File fileOf(PluginCall call) {
        return new File(String.valueOf(Uri.parse(call.getString("uri", "")).getPath()));
    }

    @Override
    protected void handleOnDestroy() {
        if (awake != null) awake.release();
        getContext().stopService(new Intent(getContext(), PlayService.class));
    }
}
