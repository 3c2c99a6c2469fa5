; Integrals: first the number, then the formula that has this value.
(in-package :maxima)

; The last range is the innermost one, but where y goes up to x, x goes on outside of that.
(defun from-inside (ranges)
  (loop with left = (reverse ranges) while left
        for ends = (make-list-of (mapcan (lambda (range) (copy-list (cdr (range-of range)))) left))
        for next = (or (find-if (lambda (range) (freeof (car (range-of range)) ends)) left) (car left))
        do (setq left (remove next left :test 'eq)) collect next))
; For what lies inside of {x, 0, 1}, x lies between 0 and 1.
(defun facts-of-range (range)
  (when (is-list range)
    (destructuring-bind (x &optional from to) (cdr range)
      (let ((a (if (eq from '$minf) -1d300 (real-at from))) (b (if (eq to '$inf) 1d300 (real-at to))))
        (when (and a b (< a b))
          (append (unless (eq from '$minf) (list (call-of 'mgreaterp x from))) (unless (eq to '$inf) (list (call-of 'mlessp x to)))))))))
(define |Integrate| (f &rest ranges-and-options)
  (let ((ranges (remove-if (lambda (r) (is-call r 'rule)) ranges-and-options)) (options (remove-if-not (lambda (r) (is-call r 'rule)) ranges-and-options))
        (f (with-sizes-in-powers f)))
    (loop for (range . outer) on (from-inside (or ranges (list (only-letter f))))
          do (with-options (append options (mapcan 'facts-of-range outer))
               (setq f (cond ((not (is-list range)) (antiderivative f (letter-alone range)))
                             ((= (length range) 4) (definite-integral f (letter-alone (cadr range)) (caddr range) (cadddr range)))
                             (t (refuse "range"))))))
    f))

(defun antiderivative (f x)
  (cond ((is-list f) (make-list-of (mapcar (lambda (part) (antiderivative part x)) (cdr f))))
        (t (or (known-antiderivative f x) (refuse "noantiderivative")))))

; Error functions of i x and (1 + i) x are Erfi(x) and Fresnel's integrals, which are real.
(defun with-fresnel (e)
  (flet ((real-integral (e)
           (let* ((real (and (is-call e '%erf) (attempted '$realpart (cadr e)))) (imaginary (and real ($imagpart (cadr e))))
                  (unit (cond ((null real) nil) ((is-zero (difference imaginary real)) '$%i) ((is-zero (plus imaginary real)) (difference '$%i)))))
             (cond ((eql real 0) (times '$%i (call-of '%erfi imaginary)))
                   (unit
                    (let ((x (divided (times 2 real) (raised '$%pi '((rat simp) 1 2)))))
                      (times (plus 1 unit) (difference (call-of '%fresnel_c x) (times unit (call-of '%fresnel_s x))))))))))
    (by-rule #'real-integral e)))
; Of a polylogarithm no real part is known.
(defun real-form (e)
  (let ((real (and (involves e '$%i) (attempted '$realpart (with-fresnel e))))) (if (and real (not (has-noun real '%realpart '%imagpart))) (simplest real) e)))

; Not all functions of maxima's have a name here.
(defun can-be-shown (e)
  (let ((is-shown nil)) (catch 'refused (from-maxima e) (setq is-shown t)) is-shown))

; arcsinh(x/sqrt(c)) is for c > 0 alone what ln(x + sqrt(x^2 + c)) is for all.
(defun with-logarithm-of-root (e x)
  (when (has-noun e '%asinh) (let (($domain '$real)) (without-constants (attempted '$expand (plain (attempted '$radcan (attempted '$logarc e)))) x))))
; With c < 0, the size of (x - sqrt(c))/(x + sqrt(c)) is 1 everywhere, whose logarithm tells nothing.
(defun without-bars (e) (by-rule (lambda (e) (when (is-call e 'mabs) (cadr e))) e))
; An integral may need one several times, and the search for what has none takes seconds.
(defvar *antiderivatives* nil "Those looked for in this answer.")
(defun known-antiderivative (f x &aux (question (list f x *assumptions*)))
  (cdr (or (assoc question *antiderivatives* :test 'equal)
           (let ((found (found-antiderivative f x))) (car (push (cons question found) *antiderivatives*))))))
; The first one whose derivative has the right values, at positive and negative points.
(defun found-antiderivative (f x &aux (*is-generic* t))
  (if (freeof x f) (times f x)
      (let* ((found (antiderivative-that-agrees f x))
             (short (and found (shortest found '(reflected $ratsimp $trigsimp $factor $expand) (lambda (other) (is-antiderivative other f x))))))
        (if found (with-plain-bases (without-constants (without-needless-bars short) x)) (antiderivative-in-cases f x)))))
(defun antiderivative-that-agrees (f x &aux (best nil))
  (flet ((look (way &optional (f f) &aux (found (unless best (attempt (funcall way f)))))
           (when (and found (not (has-noun found '%integrate)) (can-be-shown found))
             (dolist (form (list #'identity #'real-form (lambda (e) (with-logarithm-of-root e x)) #'without-bars))
               (let ((candidate (and (not best) (funcall form found))))
                 (when (and candidate (not (involves candidate '$%i)) (is-antiderivative candidate f x)) (setq best candidate))))
             (when (and (not best) (involves f '$%i) (is-antiderivative found f x)) (setq best found))))
         (plain-way (f) (let (($domain '$real) ($logabs (not (involves f '$%i)))) ($integrate f x))))
    (in-time
      (when (has-number-raised f) (look (lambda (f) (antiderivative-by-letters f x #'plain-way)) (in-powers-of-e f)))
      (look #'plain-way)
      (unless best (look #'plain-way (plain (attempted '$ratsimp f))))
      (look (lambda (f) (antiderivative-from-middle f x #'plain-way)))
      (look (lambda (f) (antiderivative-by-inverse f x #'plain-way)))
      (look (lambda (f) (plain ($risch f x))))
      (look (lambda (f) (antiderivative-by-letters f x #'plain-way)))
      (look (lambda (f) (special-antiderivative f x)))
      (look (lambda (f) (bessel-antiderivative f x)))
      (look (lambda (f) (antiderivative-by-terms f x)))
      (when best (setq best (without-jumps best x)))
      ; For b^2 > 8 that of 1/(x^2 + b x + 2) has logarithms, which jump where b^2 < 8. That for b^2 < 8 has an angle, and is right for all b.
      (when (and best (has-noun best '%log) (jumps best f x))
        (let ((former best))
          (setq best nil)
          (clearsign)
          (look (lambda (f) (let ((*is-generic* (constantly t))) (without-jumps (plain-way f) x))))
          (when (or (null best) (jumps best f x)) (setq best former))))))
  best)

; Maxima has none for sin(x)/x, and so none for (sin(x) + 1)/x.
(defun antiderivative-by-terms (f x &aux (terms (terms-in ($expand f))))
  (when (cdr terms)
    (let ((parts (loop for term in terms for part = (known-antiderivative term x) while part collect part)))
      (and (= (length parts) (length terms)) (sum-of-all parts)))))

; That of an orbit, 1/(r^2 sqrt(3 + 2/r - 1/r^2)), is one of 1/r.
(defun antiderivative-by-inverse (f x way)
  (flet ((inverse (e) (maxima-substitute (raised x -1) x e)))
    (when (base-of-radical f x) (inverse (funcall way (plain ($ratsimp (divided (inverse f) (times -1 (raised x 2))))))))))

; e^(ln(2) x) is 2^x.
(defun with-plain-bases (e)
  (flet ((logarithm (term) (find-if (lambda (factor) (and (is-call factor '%log) (is-rational (cadr factor)) (not (has-noun (divided term factor) '%log))))
                                    (factors-in term))))
    (let ((terms (and (is-power-of-e e) (terms-in ($expand (caddr e))))))
      (cond ((atom e) e)
            ((some #'logarithm terms)
             (product-of-all (mapcar (lambda (term &aux (log (logarithm term)))
                                       (if log (raised (cadr log) (divided term log)) (raised '$%e (with-plain-bases term))))
                                     terms)))
            (t (with-parts 'with-plain-bases e))))))

; Each piece begins where the one before ends, as the mass of a planet with a core does.
(defun antiderivative-in-cases (f x)
  (let ((cases (in-cases f x)) (former nil) (border nil))
    (flet ((next (piece)
             (let* ((whole (or (known-antiderivative piece x) (return-from antiderivative-in-cases nil)))
                    (step (if former (attempt (maxima-substitute border x (difference former whole))) 0)))
               (setq former (plus whole (or step (return-from antiderivative-in-cases nil)))))))
      (when cases
        (list (car cases)
              (make-list-of (loop for (nil piece condition) in (cdadr cases)
                                  collect (make-list-of (list (next piece) condition)) do (setq border (caddr condition))))
              (next (caddr cases)))))))

; An antiderivative of 1/(2 + cos(x)) is known by the tangent of x/2, and would jump at pi. This one turns on there. And
; ln((x - sqrt(a))/(x + sqrt(a))) would jump at 0 where a < 0, while that of its opposite is 0 there.
(defun without-jumps (e x)
  (cond ((or (atom e) (freeof x e)) e)
        ((is-call e '%atan) (or (turning-angle (cadr e) x) e))
        ((and (is-call e '%log) (involves ($denom (cadr e)) x) (eql (attempted '$ratsimp (attempt (maxima-substitute 0 x (cadr e)))) -1))
         (call-of '%log (divided ($expand (difference ($num (cadr e)))) ($denom (cadr e)))))
        ((or (is-call e 'mplus) (and (is-call e 'mtimes) (= 1 (count-if-not (lambda (factor) (freeof x factor)) (cdr e)))))
         (with-parts (lambda (part) (without-jumps part x)) e))
        (t e))) ; x ln((x + 1)/(x - 1)) would be another function

; The arctan of p t + q, where t is the tangent of u/2, as u/2 and an angle that stays below a quarter turn.
(defun turning-angle (e x)
  (let ((turns (turned-by e x)) (tangent (letter-for (list e))))
    (when (and turns (null (cdr turns)))
      (let* ((u (car turns)) (half (divided u 2)) (below (plus 1 (raised tangent 2))))
        (loop for (old new) in `((,(call-of '%tan half) ,tangent) (,(call-of '%sin u) ,(divided (times 2 tangent) below))
                                 (,(call-of '%cos u) ,(divided (difference 1 (raised tangent 2)) below)))
              do (setq e (maxima-substitute new old e)))
        (let* ((e (plain ($ratsimp e))) (p ($diff e tangent)) (q (maxima-substitute 0 tangent e)))
          (when (and (freeof x e) (freeof tangent p))
            (flet ((angle (p q)
                     (let ((a (simplest (plus 1 (raised q 2) (difference (raised p 2))))) (b (simplest (times 2 p q))))
                       (plus half (call-of '%atan (divided (difference (times b (call-of '%cos u)) (times a (call-of '%sin u)))
                                                           (plus (simplest (plus (raised (plus 1 p) 2) (raised q 2)))
                                                                 (times a (call-of '%cos u)) (times b (call-of '%sin u)))))))))
              (let ((sign (sign-where-real p))) (times sign (angle (times sign p) (times sign q)))))))))))
; That of sqrt(a^2 - 1), whether a is larger than 1 or not, and e/sqrt(e^2) where e has both.
(defun sign-where-real (e)
  (let ((signs nil))
    (at-usual-sizes (variables-in e) (lambda () (let ((value (real-at e))) (when value (pushnew (round (signum value)) signs)))))
    (if (cdr signs) (divided e (raised (attempted '$factor (raised e 2)) '((rat simp) 1 2))) (or (car signs) 1))))
(defun turned-by (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((is-call e '%sin '%cos) (list (cadr e)))
        ((is-call e '%tan) (list (times 2 (cadr e))))
        (t (remove-duplicates (mapcan (lambda (part) (turned-by part x)) (cdr e)) :test 'alike1))))

; Whether it changes more from one place to the next than f lets it, where letters have small or large values: more than the integral.
(defun jumps (whole f x)
  (let ((letters (remove x (variables-in f))) (step 0.11d0))
    (flet ((look ()
             (loop for at from -4d0 to 4d0 by step
                   for former = nil then value for former-slope = nil then slope
                   for value = (with-value (x at) (number-at whole)) for slope = (with-value (x at) (number-at f))
                   when (and former value former-slope slope (> (abs (- value former)) (* 3 step (+ 0.1d0 (abs slope)))))
                     do (multiple-value-bind (number is-sure size) (number-of-integral f x (fraction-of (- at step)) (fraction-of at))
                          (when (and (numberp number) is-sure (not (is-near (- value former) number 1d-6 size))) (return-from jumps t))))))
      (when letters (at-usual-sizes letters #'look :times 2))
      nil)))

; Maxima knows more of (x + 3) e^(-x^2) than of x e^(-(x - 3)^2).
(defun antiderivative-from-middle (f x way)
  (let ((middle (car (bell-in f x))))
    (when middle (maxima-substitute (difference x middle) x (funcall way ($expand (maxima-substitute (plus x middle) x f)))))))
; Its middle, and how the exponent bends.
(defun bell-in (e x)
  (loop for (nil nil exponent) in (powers-of-e e)
        thereis (let* ((slope ($diff exponent x)) (curve ($diff slope x)))
                  (and (freeof x curve) (not (eql curve 0)) (list (plain ($ratsimp (divided (maxima-substitute 0 x slope) (times -1 curve)))) curve)))))

; What the function makes of e where letters stand for some of its parts, a positive one for a root; and whether there are any.
(defun by-letters (is-part function e &aux (parts nil))
  (flet ((letter (part)
           (let ((letter (letter-for (list part))))
             (when (is-radical part) (attempted '$assume (call-of 'mgreaterp letter 0)))
             (push (cons part letter) parts)
             letter)))
    (let ((found (funcall function (by-rule (lambda (e) (cond ((is-rational e) e) ((funcall is-part e) (or (cdr (assoc e parts :test 'alike1)) (letter e))))) e))))
      (loop for (part . letter) in parts do (setq found (maxima-substitute part letter found)))
      (values found parts))))
; Maxima knows more of x e^(-a x) than of x e^(-(3 + 2 sqrt(2)) x).
(defun antiderivative-by-letters (f x way)
  (multiple-value-bind (found has-numbers) (by-letters (lambda (e) (and (freeof x e) (not (has-variables e)) (real-at e))) way ($factor f))
    (and has-numbers found)))

; At many points. Were it negative elsewhere, the logarithm would have the same derivative there.
(defun is-always-positive (e)
  (let ((x (variables-in e)))
    (and x (null (cdr x))
         (loop for i from -40 to 40
               always (let ((value (with-value ((car x) (* 0.37d0 i)) (real-at e)))) (and value (> value 0)))))))

(defun without-needless-bars (e) (by-rule (lambda (e) (when (and (is-call e 'mabs) (is-always-positive (cadr e))) (cadr e))) e))

; That of ln(1 + x t)/t is -Li2(-x t), which is real, and not ln(-x t) ln(1 + x t) + Li2(1 + x t).
(defun reflected (e)
  (flet ((reflect (e &aux (u (caddr e)) (rest (difference 1 u)))
           (difference (divided (raised '$%pi 2) 6) (plus (times (call-of '%log u) (call-of '%log rest)) (list '(mqapply simp) (cadr e) rest)))))
    (by-rule (lambda (e) (when (and (is-call e 'mqapply) (is-call (cadr e) '$li) (eql (cadadr e) 2)) (reflect e))) e)))
(defun without-constants (e x)
  (let ((expanded (if (is-call e 'mplus) e nil)))
    (if expanded (sum-of-all (remove-if (lambda (term) (freeof x term)) (cdr expanded))) e)))

(defun is-antiderivative (candidate f x)
  (let ((slope (attempted '$diff candidate x)))
    (and slope (not (has-noun slope '%derivative)) (are-same slope f))))

(defun constant-factor (f x) (product-of-all (remove-if-not (lambda (part) (freeof x part)) (factors-in f))))
; Integrals that have names: of sin(a x)/x and its like.
(defun special-antiderivative (f x)
  (let* ((factor (constant-factor f x)) (f (divided f factor))
         (g (plain ($ratsimp (times f x))))
         (found (cond ((and (is-call g '%sin '%cos) (is-multiple (cadr g) x))
                       (call-of (if (is-call g '%sin) '%expintegral_si '%expintegral_ci) (cadr g)))
                      ((and (is-power-of-e g) (is-multiple (caddr g) x)) (call-of '%expintegral_ei (caddr g)))
                      ((alike1 f (raised (call-of '%log x) -1)) (call-of '%expintegral_li x)))))
    (and found (times factor found))))
; Bessel functions of whole orders are sums of those of order 0 and 1 times powers of x, and so are their derivatives: with these two
; signs, f0' = s1 f1 and f1' = s2 f0 - f1/x. An antiderivative such as x J1(x) is looked for among these sums.
(defvar *bessel-signs* '((%bessel_j -1 1) (%bessel_y -1 1) (%bessel_i 1 1) (%bessel_k -1 -1)))
(defun bessel-antiderivative (f x)
  (let* ((calls (apply 'calls-with f x (mapcar 'car *bessel-signs*))) (function (caaar calls)) (inside (caddar calls)))
    (when (and calls (is-multiple inside x)
               (every (lambda (call) (and (eq (caar call) function) (typep (cadr call) '(integer 0)) (alike1 (caddr call) inside))) calls))
      (destructuring-bind (s1 s2) (cdr (assoc function *bessel-signs*))
        (let ((rate (plain ($ratsimp (divided inside x)))) (f0 (letter-for '(f0))) (f1 (letter-for '(f1))) (names (mapcar (lambda (call) (letter-for (list call))) calls)))
          (labels ((of-order (n)
                     (case n (0 f0) (1 f1) (t (times s1 (difference (times s2 (of-order (- n 2))) (divided (times 2 (1- n) (of-order (1- n))) x))))))
                   (slope (e) (plus ($diff e x) (times s1 f1 ($diff e f0)) (times (difference (times s2 f0) (divided f1 x)) ($diff e f1)))))
            (let ((sum (maxima-substitute (divided x rate) x (car (put-letters calls names (list f))))))
              (loop for call in calls for name in names do (setq sum (maxima-substitute (of-order (cadr call)) name sum)))
              (let ((found (and (every (lambda (letter) (is-polynomial-fraction sum letter)) (list x f0 f1)) (sum-with-slope ($expand sum) #'slope x f0 f1))))
                (when found
                  (loop for n from 0 for letter in (list f0 f1) do (setq found (maxima-substitute (call-of function n x) letter found)))
                  (divided (maxima-substitute (times rate x) x found) rate))))))))))
; A polynomial in these letters, also with negative powers of x. Enough numbers in their place give equations for its factors.
(defun sum-with-slope (f slope x &rest letters)
  (let* ((size (letter-for '(size))) (scaled f) (terms nil))
    (dolist (letter letters) (setq scaled (maxima-substitute (times size letter) letter scaled)))
    (let ((degree ($hipow ($expand scaled) size)))
      (loop for power from (min 0 (1+ ($lopow f x))) to (1+ ($hipow f x))
            do (loop for i from 0 to degree
                     do (loop for j from 0 to (- degree i) unless (= power i j 0) do (push (times (raised x power) (raised (car letters) i) (raised (cadr letters) j)) terms)))))
    (let* ((factors (mapcar (lambda (term) (letter-for (list term))) terms)) (sum (sum-of-all (mapcar 'times factors terms)))
           (rest (difference (funcall slope sum) f)) (*seed* 17)
           (equations (loop repeat (+ 3 (length terms))
                            collect (let ((e rest)) (dolist (letter (cons x letters) e) (setq e (maxima-substitute (+ 2 (floor (* 97 (next-random)))) letter e))))))
           (solved (attempted '$linsolve (make-list-of equations) (make-list-of factors))))
      (loop for equation in (cdr solved) do (setq sum (maxima-substitute (caddr equation) (cadr equation) sum)))
      (and (cdr solved) sum))))
(defun is-multiple (e x) (freeof x (plain ($ratsimp (divided e x)))))

(defun definite-integral (f x from to)
  (cond ((or (is-list f) (is-list from) (is-list to)) (for-each-entry 'definite-integral f x from to))
        ; The ends don't see the letter of the integral: from 0 to t, e^-t is 1 - e^-t.
        ((or (involves from x) (involves to x))
         (let ((inner (variable-of '|inner of it|))) (definite-integral (maxima-substitute inner x f) inner from to)))
        ((has-impulse f x) (sum-of-all (mapcar (lambda (term) (integral-of-impulse term x from to)) (terms-in ($expand f)))))
        ((or (alike1 from to) (is-zero f)) 0)
        ((and (eql from 0) (eq to '$inf) (has-bell-of-logarithm f x))
         (let ((power (letter-for '(power)))) (definite-integral (times (raised '$%e power) (maxima-substitute (raised '$%e power) x f)) power '$minf '$inf)))
        ((integral-of-bell f x from to))
        ((other-letters x f from to) (or (integral-with-whole-letters f x from to) (integral-with-letters f x from to)))
        (t (integral-of-numbers f x from to))))

; In numbers, that of e^(-(x - 170)^2/128) up to b is 0 unless b is near 170. There b counts from 170, in units of about the width.
(defun integral-of-bell (f x from to &aux (letters (remove-if-not (lambda (end) (and (is-variable end) (freeof end f))) (list from to))))
  (destructuring-bind (&optional middle curve) (and letters (bell-in f x))
    (let ((unit (and middle (not (has-variables (list '(mlist) middle curve))) (real-at curve) (raised 10 (round (log (abs (real-at curve)) 10) -2)))))
      (unless (or (null unit) (and (eql middle 0) (eql unit 1)))
        (let ((steps (mapcar (lambda (letter) (letter-for (list letter))) letters)))
          (flet ((place (step) (plus middle (times unit step))) (steps-to (end) (if (member end '($inf $minf)) end (plain ($ratsimp (divided (difference end middle) unit)))))
                 (with-all (new old e) (loop for a in new for b in old do (setq e (maxima-substitute a b e))) e))
            (let ((ends (mapcar (lambda (end) (steps-to (with-all (mapcar #'place steps) letters end))) (list from to))))
              (with-all (mapcar #'steps-to letters) steps
                        (apply 'definite-integral (times unit (maxima-substitute (place x) x f)) x ends)))))))))

; As the distribution of sizes has, e^(-(ln(x) - m)^2/2)/x, which is far too wide for numbers in x.
(defun has-bell-of-logarithm (f x &aux (power (letter-for '(power))))
  (some (lambda (e) (eql ($hipow ($expand (put-letter (call-of '%log x) power (caddr e))) power) 2)) (powers-of-e f)))

; Of f(x) delta(g(x)) each zero of g has its share, f/|g'|, where it lies between the ends.
(defun has-impulse (e x) (calls-with e x '$delta))
(defun integral-of-impulse (term x from to)
  (let ((impulse (find-if (lambda (factor) (and (is-call factor '$delta) (involves factor x))) (factors-in term))))
    (flet ((step-before (end place)
             (case end ($inf 1) ($minf 0)
               (t (case (lasting-sign (difference end place))
                    (1 1) (-1 0) (0 (refuse "unsure")) (t (call-of '$unit_step (difference end place))))))))
      (if (null impulse) (if (has-impulse term x) (refuse "unsure") (definite-integral term x from to))
          (let ((share (divided term (times impulse (call-of 'mabs ($diff (cadr impulse) x))))))
            (sum-of-all (loop for place in (or (and (is-polynomial-fraction (cadr impulse) x) (exact-roots (cadr impulse) x)) (refuse "unsure"))
                              when (if (variables-in place) (not (involves place '$%i)) (real-at place))
                                collect (times (maxima-substitute place x share) (difference (step-before to place) (step-before from place))))))))))

; First the number, then the formula that has this value. That of a real integral is real in all its parts. Who gives decimals
; doesn't wait long for one, and only once: a plot asks for the same integral between many ends.
(defvar *sought-in-vain* nil "The latest that had no formula between decimals.")
(defun integral-of-numbers (f x from to &aux (*doubt* 0d0) (f (with-roots-of-squares f)))
  (multiple-value-bind (number is-sure size) (number-of-integral f x from to)
    (when (eq number 'diverges) (refuse "diverges"))
    (let ((*is-generic* t)
          (*longest-search* (if is-sure (if *has-decimals* internal-time-units-per-second (floor *longest-search* 2)) *longest-search*)))
      (in-time
        (dolist (candidate (unless (and is-sure *has-decimals* (member f *sought-in-vain* :test 'alike1)) (integral-candidates f x from to)))
          (let* ((value (attempt (funcall candidate))) (at (and value (not (has-noun value '%integrate '%limit '%at)) (sure-number-at value))))
            (when (and at number (or (involves f '$%i) (not (involves value '$%i))) (<= (abs (- at number)) (* (if is-sure 1d-8 1d-4) size)) (can-be-shown value))
              (return-from integral-of-numbers (simplest value)))))))
    (unless is-sure
      (return-from integral-of-numbers (simplest (or (in-time (integral-by-limit f x from to)) (refuse "unsure")))))
    (if *has-decimals*
        (let ((others (remove f *sought-in-vain* :test 'alike1))) (setq *sought-in-vain* (cons f (ldiff others (nthcdr 9 others)))))
        (note "decimals"))
    (setq *has-decimals* t)
    (in-sure-digits number)))

; Without letters the antiderivative comes first: maxima knows that of e^(-10 x) sin(50 x)^2 at once, and looks for its integral for long.
(defun integral-candidates (f x from to &aux (has-letters (other-letters x f from to)))
  (flet ((by-ends (&aux (whole (known-antiderivative f x))) (and whole (difference-at-ends whole x from to))))
    (list (lambda () (gaussian-integral f x from to))
          (lambda () (integral-in-units f x from to))
          (lambda () (unless has-letters (in-part-of-time (by-ends))))
          (lambda () (in-part-of-time (attempted '$integrate f x from to)))
          (lambda () (let (($domain '$real)) (in-part-of-time (attempted '$integrate f x from to))))
          (lambda () (integral-beside-place f x from to))
          (lambda () (when has-letters (by-ends)))
          (lambda () (let ((whole (antiderivative-between-turns f x))) (and whole (difference-at-ends whole x from to))))
          (lambda () (integral-in-pieces f x from to))
          (lambda () (known-integral f x from to)))))

; That of sqrt(1 - cos(x)), a part of a cycloid, is -2 sin(x)/sqrt(1 - cos(x)) from 0 to 2 pi, where it jumps.
(defun antiderivative-between-turns (f x)
  (let ((root (find-if 'is-radical (factors-in f))) (angle (car (turned-by f x))))
    (when (and root angle)
      (let ((whole (times -2 f ($diff (cadr root) x) (raised root -2) (raised ($diff angle x) -2)))) (and (is-antiderivative whole f x) whole)))))
; Where ln(x) begins at a, it needs no value at 0.
(defun piece-at (f x at)
  (if (not (is-call f 'piecewise)) f
      (flet ((placed (piece) (make-list-of (list (cadr piece) (maxima-substitute at x (caddr piece))))))
        (piece-that-holds (list* (car f) (make-list-of (mapcar #'placed (cdadr f))) (cddr f))))))
(defun end-value (f x at side)
  (if (member at '($inf $minf))
      (by-letters (lambda (e) (and (is-radical e) (freeof x e))) (lambda (f) (attempted '$limit f x at '$minus)) (branch-far-out f x at)) ; sqrt(4 - a^2) is real
      (let ((value (attempt (maxima-substitute at x (piece-at f x at)))))
        (if (and value (or (variables-in value) (number-at value))) value
            (attempted '$limit (if (has-known-turns f x) (branch-beside f x at (if (eq side '$minus) -1 1)) f) x at side)))))
(defun difference-at-ends (whole x from to)
  (let ((a (end-value whole x from '$plus)) (b (end-value whole x to '$minus)))
    (and a b (difference b a))))

; 1/(x ln(x)^2) falls so slowly that numbers never see enough of it. An antiderivative that has those of all but its ends is
; sure, and has a limit or none.
(defun integral-by-limit (f x from to)
  (let ((whole (known-antiderivative f x)) (a (end-at from)) (b (end-at to)))
    (flet ((rise (part)
             (let* ((low (or a (- (min 0 (or b 0)) (/ 1 part)))) (high (or b (+ (max 0 (or a 0)) (/ 1 part)))) (short (* part (- high low)))
                    (low (fraction-of (if a (+ low short) low))) (high (fraction-of (if b (- high short) high)))
                    (value (number-at (difference (maxima-substitute high x whole) (maxima-substitute low x whole)))))
               (values value (multiple-value-bind (number is-sure size) (number-of-integral f x low high)
                               (and value is-sure (is-near value number 1d-8 size)))))))
      (when whole
        (multiple-value-bind (near is-right) (rise 1d-9)
          (let* ((value (and is-right (difference-at-ends whole x from to))) (far (rise 1d-3)) (at (and value (number-at value))))
            (cond ((and value far (or (involves value '$inf) (involves value '$minf)) (> (abs near) (abs far))) (refuse "diverges"))
                  ((and at far (< (abs (- at near)) (abs (- at far)))) value))))))))

; Absolute values, and antiderivatives that jump: piece by piece, between the places where something is zero.
(defun integral-in-pieces (f x from to)
  (let* ((bounds (list from to)) (inner (inner-places f x from to)))
    (when (or inner (and (has-known-turns f x) (every (lambda (end) (or (member end '($inf $minf)) (real-at end))) bounds)))
      (let ((all (append (list (car bounds)) inner (cdr bounds))) (sum 0))
        (loop for (a b) on all while b
              do (let* ((piece (branch-at f x (/ (+ (finite-end a -1) (finite-end b 1)) 2))) (whole (known-antiderivative piece x))
                        (value (and whole (difference-at-ends whole x a b))))
                   (if value (setq sum (plus sum value)) (return-from integral-in-pieces nil))))
        sum))))

; That of max(x - q, 0), which turns at q alone, wherever that lies: what is below q goes from min(0, q) to min(1, q), and
; the rest from max(0, q) to max(1, q).
(defun integral-beside-place (f x from to)
  (let* ((places (places-of-turns f x)) (place (car places)) (parts nil))
    (when (and places (null (cdr places)) (variables-in place))
      (flet ((part (side function far)
               (flet ((end (at) (cond ((eq at far) at) ((member at '($inf $minf)) place) (t (simplifya (list (list function) place at) nil)))))
                 (let* ((piece (branch-at f x (+ (real-at place) side))) (whole (known-antiderivative piece x)))
                   (and whole (difference-at-ends whole x (end from) (end to)))))))
        (at-points (remove x (variables-in f)) 1 (lambda () (setq parts (list (part -1 '$min '$minf) (part 1 '$max '$inf))))))
      (and parts (notany 'null parts) (sum-of-all parts)))))
; Of those that are linear in x, whatever letters they have; nil where there are others.
(defun places-of-turns (f x)
  (flet ((place (turn)
           (let ((slope (plain (attempted '$diff turn x))))
             (and slope (not (has-variables slope)) (real-at slope) (simplest (divided (difference (maxima-substitute 0 x turn)) slope))))))
    (let ((places (mapcar #'place (remove-if (lambda (turn) (freeof x turn)) (turns-in f)))))
      (unless (member nil places) (remove-duplicates places :test 'alike1)))))
(defun finite-end (end sign) (if (member end '($inf $minf)) (* sign 1d3) (or (real-at end) 0d0)))

; Exactly known places between the ends where a turn or the cosine of half an angle is zero. On its way to infinity, floor(x)
; turns more often than anybody can add up.
(defun inner-places (f x from to)
  (let ((a (finite-end from -1)) (b (finite-end to 1)) (places nil))
    (labels ((gather (inside &optional is-turn)
               (dolist (solution (catch 'refused (let ((*notes* nil) (*has-decimals* nil)) (solve-single (list (list '(mequal simp) inside 0)) x))))
                 (when (consp solution)
                   (flet ((place (k) (maxima-substitute k '$%z1 (car solution))))
                     (when (and is-turn (involves (car solution) '$%z1)
                                (inner-ones (remove nil (mapcar 'real-at (list (place -1000000) (place 1000000)))) (unless (eq from '$minf) a) (unless (eq to '$inf) b)))
                       (refuse "unsure"))
                     (loop for k from -20 to 20
                           for value = (place k) for at = (real-at value)
                           when (and at (< (+ a 1d-9) at (- b 1d-9))) do (pushnew value places :test 'alike1))))))
             (look (e)
               (when (consp e)
                 (when (and (is-call e '%sin '%cos) (involves e x)) (gather (plus 1 (call-of '%cos (cadr e)))))
                 (mapc #'look (cdr e)))))
      (dolist (turn (turns-in f)) (unless (freeof x turn) (gather turn t)))
      (look f))
    (sort places '< :key 'real-at)))

; Over all x, that of e^(b x - a x^2) is sqrt(pi/a) e^(b^2/(4 a)), also for complex a and b. Its derivatives by b have powers of x.
(defun gaussian-integral (f x from to)
  (when (and (eq from '$minf) (eq to '$inf) (some (lambda (power) (eql ($hipow ($expand (caddr power)) x) 2)) (powers-of-e f)))
    (let* ((terms ($expand (attempted '$exponentialize f))) (rate (letter-for '(rate))))
      (flet ((integral (term)
               (let* ((factors (factors-in term)) (powers (remove-if-not 'is-power-of-e factors))
                      (exponent ($expand (sum-of-all (mapcar 'caddr powers)))) (factor (apply 'times (set-difference factors powers)))
                      (n ($hipow factor x)) (a (difference ($ratcoef exponent x 2))) (b ($ratcoef exponent x 1)) (c (maxima-substitute 0 x exponent))
                      (share (divided factor (raised x n))))
                 (unless (and (typep n '(integer 0)) (is-polynomial-fraction exponent x) (eql ($hipow exponent x) 2) (every (lambda (e) (freeof x e)) (list a b c share)))
                   (return-from gaussian-integral nil))
                 (unless *is-generic* (attempted '$asksign ($realpart a)))
                 (let ((whole (times (raised (divided '$%pi a) '((rat simp) 1 2)) (raised '$%e (divided (raised rate 2) (times 4 a))))))
                   (times share (raised '$%e c) (maxima-substitute b rate ($diff whole rate n)))))))
        (sum-of-all (mapcar #'integral (terms-in terms)))))))

; In units of 1/a that of x/sinh(a x) from 0 on is one without a letter, and so is that of |sin(w t)| from 0 to pi/w.
(defun integral-in-units (f x from to)
  (dolist (letter (other-letters x f from to))
    (dolist (unit (list letter (raised letter '((rat simp) 1 2)) (divided 1 letter)))
      (flet ((scaled (end) (if (member end '($inf $minf)) end (plain (attempted '$ratsimp (times end unit))))))
        (let* ((rest (maxima-substitute 1 letter f)) (share (and (not (eql rest 0)) (plain (attempted '$ratsimp (divided (maxima-substitute (divided x unit) x f) rest)))))
               (ends (mapcar #'scaled (list from to))))
          (when (and share (freeof x share) (notany (lambda (end) (involves end letter)) ends))
            (return-from integral-in-units
              (times (divided share unit) (unless-refused (apply 'definite-integral rest x ends))))))))))

; Integrals whose value has a name though the antiderivative has none: a x^p/(E^(b x) - 1).
(defun known-integral (f x from to)
  (when (and (eql from 0) (eq to '$inf))
    (let* ((rate (exponential-rate f x)) (above (and rate (plain (attempted '$ratsimp (times f (difference (raised '$%e (times rate x)) 1))))))
           (power (and above (plain (attempted '$ratsimp (divided (times x ($diff above x)) above))))) (factor (and power (divided above (raised x power)))))
      (when (and factor (is-rational power) (freeof x factor))
        (times factor (call-of '%gamma (plus 1 power)) (call-of '%zeta (plus 1 power)) (raised rate (difference -1 power)))))))
(defun exponential-rate (e x)
  (let ((power (car (parts-where (lambda (e) (and (is-power-of-e e) (involves e x) (is-multiple (caddr e) x))) e))))
    (and power (plain ($ratsimp (divided (caddr power) x))))))

; From 0 to pi, that of cos(n x) cos(x) is 0 for a whole n, but for n = 1. This the formula for any n tells, which has no value there.
(defun integral-with-whole-letters (f x from to)
  (let* ((letters (remove-if-not (lambda (v) (attempted '$featurep v '$integer)) (variables-in f))) (facts (mapcar (lambda (v) (get v 'data)) letters)) (value nil))
    (when (and letters (or (has-angle f x) (involves f '$%i)))
      (dolist (letter letters) (setf (get letter 'data) (remove 'kind (get letter 'data) :key 'caar)))
      (unwind-protect (catch 'asked (catch 'refused (setq value (integral-with-letters f x from to)))) (mapc (lambda (v known) (setf (get v 'data) known)) letters facts))
      (when value
        (let* ((whole (simplest (resimplify (or (attempted '$demoivre ($expand value)) value))))
               (divisors (remove-duplicates (mapcan (lambda (e) (copy-list (factors-in ($factor e)))) (parts-below value)) :test 'alike1))
               (others (remove-if-not (lambda (e) (is-filled-where-zero e whole letters)) divisors)))
          (when others (note "others-where" (from-maxima (product-of-all others))))
          whole)))))
(defun parts-below (e) (unless (atom e) (append (and (is-negative-power e) (list (cadr e))) (mapcan 'parts-below (cdr e)))))
(defun is-filled-where-zero (e value letters)
  (at-points (variables-in (make-list-of (list e value))) 1
    (lambda ()
      (labels ((look (letters)
                 (if letters (loop for i from -6 to 6 do (with-value ((car letters) (float i 1d0)) (look (cdr letters))))
                     (when (and (eql (number-at e) 0d0) (number-at value) (every 'holds *assumptions*)) (return-from is-filled-where-zero t)))))
        (look letters)))))

; What is found for positive letters often holds for all; only otherwise somebody is asked. That of 3 e^(-3 t) up to x is 1 - e^(-3 x),
; and no product.
(defun integral-with-letters (f x from to &aux (f (with-roots-of-squares f)) (factor (constant-factor f x)) (rest (divided f factor)))
  (if (other-letters x rest from to)
      (let ((value (integral-for-letters (with-cosine-for-sine rest x from to) x from to)))
        (if (eql factor 1) value
            (let ((whole (shortest (simplest (times factor value)) '($expand)))) ; that of a e^(-a x) is 1 from 0 on, but 0 where a is 0
              (for-letters-of-parts whole factor x (lambda () (and (eql (number-at factor) 0d0) (is-other-number whole 0d0 t)))))))
      (times factor (integral-of-numbers rest x from to)))) ; |a| |cos(t)|
(defun integral-for-letters (f x from to &aux (only-positive (eq *is-generic* t)))
  (multiple-value-bind (value is-for-all has-formula) (let ((*is-generic* t)) (integral-that-agrees f x from to only-positive))
    (unless (or is-for-all *is-generic*)
      (setq value (or (and (null value) (integral-where-finite f x from to has-formula)) (integral-for-all f x from to)
                      (and value (ask-for-signs (make-list-of (list f from to)) x (lambda () (judged value f x from to t)))))))
    (setq value (without-needless-i (simplest (with-signs-before (or value (refuse "unsure"))))))
    ; That of sin(a x)/x is pi/2 from 0 on, where a >= 0, but for a = 0.
    (if (some (lambda (fact) (is-call fact 'mgeqp 'mleqp)) *assumptions*)
        (for-letters-of-parts value f x
          (lambda () (multiple-value-bind (number is-sure) (number-of-integral f x from to) (is-other-number value number is-sure))))
        value)))

; Both pass the same values in a whole turn, and the antiderivative of 1/(a + b cos(x)) is the shorter one.
(defun with-cosine-for-sine (f x from to)
  (let* ((angle (car (turned-by f x))) (sine (and angle (call-of '%sin angle)))
         (turns (and angle (plain (attempted '$ratsimp (divided (times ($diff angle x) (difference to from)) (times 2 '$%pi)))))))
    (if (and (integerp turns) (freeof x (put-letter sine 1 f))) (put-letter sine (call-of '%cos angle) f) f)))

; arcsin(a/|a|), of the area of a quarter of a circle, is the sign of a times pi/2.
(defun with-signs-before (e)
  (let* ((bars (and (is-call e '%asin '%atan) (find-if (lambda (factor) (and (is-negative-power factor) (is-call (cadr factor) 'mabs))) (factors-in (cadr e)))))
         (inside (and bars (cadadr bars))) (rest (and bars (divided (cadr e) (times inside bars)))))
    (cond ((atom e) e)
          ((and bars (not (has-variables rest))) (times (call-of '%signum inside) (call-of (caar e) rest)))
          ((and (is-call e '$atan2 '%atan2) (eql (caddr e) 0)) (times '((rat simp) 1 2) '$%pi (call-of '%signum (cadr e)))) ; arctan(a x) far out
          (t (with-parts 'with-signs-before e)))))

; Whether numbers agree with a value, for letters of all sizes: t, or positive where they do so for positive letters alone. Where it is
; infinite, as that of 1/(a x + b) from 0 to 1 where a and b have other signs, no value is wrong. For a small q, max(x, q, 1000) is max(x, 1000).
(defun judged (value f x from to &optional only-positive &aux (letters (other-letters x f from to)) (is-right nil) (is-endless nil))
  (look-at-integral f x from to letters only-positive (not (or (can-jump (list '(mlist) f value)) (exponents-of-letters f x)))
    (lambda (number is-sure size)
      (cond ((eq number 'diverges) (setq is-endless t))
            ((null number))
            ((and (null (number-at value)) (or (calculated value) (some (lambda (v) (> (abs (get v 'point)) 100)) letters)))) ; e^(m/a), and 1000!
            ((some (lambda (look) (let ((at (funcall look value))) (and at (is-near at number 1d-6 size)))) '(number-at sure-number-at)) (when (> size 0) (setq is-right t))) ; 3000^-3000 is 0 in doubles
            ((and (< 0 (abs number) (* 1d-100 (magnitude-of value))) (eql (abs (sure-number-at value)) 0d0))) ; 1 + erf(-20)
            (is-sure (return-from judged (and is-right (some (lambda (v) (< (get v 'point) 0)) letters) 'positive))))))
  (when is-endless (note "convergent"))
  is-right)
(defun exponents-of-letters (e x)
  (remove x (variables-in (make-list-of (mapcar 'caddr (parts-where (lambda (e) (and (is-call e 'mexpt) (has-variables (cadr e)) (has-variables (caddr e)))) e))))))
; Letters of usual sizes come first, then others for a third of a second, or for a whole one where that leads to fewer than 50: roots and
; logarithms may jump for few of them. Where x^n is complex, it is real for even n, and has no end on both sides of 0 for negative ones.
(defun look-at-integral (f x from to letters only-positive is-smooth function &aux (begin nil) (looks 0) (exponents (exponents-of-letters f x)))
  (labels ((look ()
             (when (or (null begin) (< (- (get-internal-run-time) begin) (floor internal-time-units-per-second (if (< (incf looks) 50) 1 3))))
               (look-here)))
           (look-here (&optional (exponents exponents))
             (multiple-value-bind (number is-sure size) (catch 'refused (number-of-integral f x from to))
               (cond ((or (numberp number) (eq number 'diverges) (eq size 'slow)) (funcall function number is-sure size))
                     (exponents (at-values exponents (mapcar (lambda (v) (* 2 (fround (get v 'point) 2))) exponents) (lambda () (look-here nil)))))))
           (size ()
             (let ((chance (next-random)))
               (* (if (or only-positive (< (next-random) 0.6d0)) 1 -1) (cond ((< chance 0.05d0) 1d-4) ((> chance 0.95d0) 1d4) (t (expt 10 (- (* 2 (next-random)) 1))))))))
    (at-points letters 8 #'look only-positive)
    (look-at-poles f x from to letters only-positive #'look)
    ; That of e^((a - 5) x) has no end where a is 6.
    (when (and is-smooth (or (eq from '$minf) (eq to '$inf))) (at-points letters 2 (lambda () (some-turns-away letters #'look 10)) only-positive))
    ; Of those where a >= b few have an a between -1 and 1.
    (when *assumptions* (setq begin (get-internal-run-time)) (at-points letters (enough-points) #'look only-positive))
    (unless is-smooth
      (setq begin (get-internal-run-time) looks 0)
      (at-all-sizes letters #'look :times 80 :size #'size :only-positive only-positive))))
; That of 1/(x - a)^2 from 100 to 300 has no end for an a between them.
(defun look-at-poles (f x from to letters only-positive function)
  (let* ((from (if (eq from '$minf) (if (eq to '$inf) 0 (difference to 1)) from)) (to (if (eq to '$inf) (plus from 1) to))
         (below (maxima-substitute (plus (times '((rat simp) 3 5) from) (times '((rat simp) 2 5) to)) x ($denom f))))
    (dolist (letter letters)
      (dolist (pole (solutions-for (list '(mequal simp) below 0) letter))
        (at-points (remove letter letters) 1
          (lambda (&aux (place (real-at pole)))
            (when (and place (or (not only-positive) (> place 0)))
              (at-values (list letter) (list place) (lambda () (when (every 'holds *assumptions*) (funcall function))))))
          only-positive)))))

; That of e^(a x) up to infinity has a value for a < 0 alone, and that of 1/(x^2 - a^2) none for any a. Questions are answered for letters
; where it has one. Numbers never see enough of (x + a)^-1.02 up to infinity, which has one for a > 0. Nobody is asked for the sign of x for
; that of e^(sin(t)) from 0 to x, which has no formula here nor there.
(defun integral-where-finite (f x from to has-formula &aux (letters (other-letters x f from to)) (is-endless nil) (is-slow nil))
  (let ((place (catch 'found
                 (look-at-integral f x from to letters nil nil
                   (lambda (number is-sure size)
                     (cond ((eq number 'diverges) (setq is-endless t))
                           ((eq size 'slow) (setq is-slow t))
                           (is-sure (throw 'found (mapcar (lambda (v) (get v 'point)) letters))))))
                 nil)))
    (cond (place (let ((*is-generic* (lambda (e) (at-values letters place (lambda () (< (or (real-at e) 1) 0))))))
                   (multiple-value-bind (value has-formula-there) (integral-for-all f x from to)
                     (or value (unless (or has-formula has-formula-there) (refuse "unsure"))))))
          ((and is-endless (not is-slow)) (refuse "diverges")))))

; sqrt(1 - sin(x)^2) is |cos(x)|, and sqrt(a^2 + 2 a x + x^2) the root of (a + x)^2, so that people are asked for the sign of a + x.
(defun with-roots-of-squares (e)
  (flet ((is-square (factor) (or (is-rational factor) (and (is-call factor 'mexpt) (integerp (caddr factor)) (evenp (caddr factor)))))
         (root (square) (if (or (is-rational square) (cdr (variables-in square)) (not (eql (attempted '$imagpart (cadr square)) 0))) (raised square (caddr e))
                            (raised (call-of 'mabs (cadr square)) (times (caddr square) (caddr e))))))
    (cond ((atom e) e)
          ; ln(a e^-x), as in the entropy of a distribution, is ln(a) - x.
          ((and (is-call e '%log) (not (involves e '$%i)) (find-if 'is-power-of-e (factors-in (cadr e))))
           (let ((power (find-if 'is-power-of-e (factors-in (cadr e))))) (plus (caddr power) (call-of '%log (divided (cadr e) power)))))
          ((and (is-call e 'mexpt) (is-call (caddr e) 'rat) (not (is-rational (cadr e))) (not (involves e '$%i)))
           (let* ((factors (factors-in (attempted '$factor (cadr e)))) (others (product-of-all (remove-if #'is-square factors)))
                  (product (times (attempted '$trigsimp ($expand others)) (product-of-all (remove-if-not #'is-square factors)))))
             (if (every #'is-square (factors-in product)) (product-of-all (mapcar #'root (factors-in product))) e)))
          (t (with-parts 'with-roots-of-squares e)))))

; One that is real in all its parts comes before any other, and one that holds for all letters, as the second value tells, before one for positive ones.
; The third tells whether there is any formula, be it a wrong one.
(defun integral-that-agrees (f x from to &optional only-positive &aux (found nil) (best 0) (has-formula nil))
  (in-time
    (dolist (candidate (integral-candidates f x from to))
      (let* ((notes *notes*) (value (unwind-protect (attempt (funcall candidate)) (clearsign)))
             (verdict (and value (not (has-noun value '%integrate '%limit '%at)) (setq has-formula t) (judged value f x from to only-positive)))
             (worth (cond ((null verdict) 0) ((eq verdict 'positive) 1) ((and (involves value '$%i) (not (involves f '$%i))) 2) (t 3))))
        (if (> worth best) (setq found value best worth) (setq *notes* notes))
        (when (= best 3) (return)))))
  (values found (> best 1) has-formula))
(defun integral-for-all (f x from to)
  (multiple-value-bind (value is-for-all has-formula) (integral-that-agrees f x from to) (values (and is-for-all value) has-formula)))

(define |NIntegrate| (f range)
  (unless (and (is-list range) (= (length range) 4)) (refuse "arguments" '|NIntegrate|))
  (setq *has-decimals* t *doubt* 0d0)
  (multiple-value-bind (number is-sure) (number-of-integral f (letter-alone (cadr range)) (caddr range) (cadddr range))
    (cond ((eq number 'diverges) (refuse "diverges")) (is-sure (in-sure-digits number)) (t (refuse "unsure")))))
