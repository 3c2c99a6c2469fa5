; Derivatives, integrals, limits, series, sums and differential equations.
(in-package :maxima)

(defun letter (x) (if (is-unknown x) x (refuse "unknown-wrong" (from-maxima x))))
; One derives by x(t), too, but integrates by letters alone: integrate(x^2, h(x), {x, 0, 1}) is no area between both.
(defun letter-alone (x) (if (is-variable x) x (refuse "unknown-wrong" (from-maxima x))))

; {x, 0, 1}, or x alone.
(defun range-of (range) (if (is-list range) (cdr range) (list range)))

; Who names no letter means the only one.
(defun only-letter (f)
  (let ((letters (variables-in f))) (if (and letters (null (cdr letters))) (car letters) (refuse-unnamed letters))))
; sin x is a product of two letters, which shows when they are named.
(defun refuse-unnamed (letters)
  (if (cdr letters) (refuse "unknown-among" (from-maxima (make-list-of (reverse letters)))) (refuse "unknown-missing")))

; diff(f, x, 2) is the second derivative.
(defun with-orders (variables)
  (loop for (variable next) on variables
        unless (integerp variable) collect (if (integerp next) (make-list-of (list variable next)) variable)))

(define |D| (f &rest variables)
  (dolist (variable (or (with-orders variables) (list (only-letter f))) f)
    (let ((range (range-of variable)))
      (cond ((is-list (car range)) (loop repeat (whole (or (cadr range) 1)) do (setq f (derivatives-by f (cdar range)))))
            ((eql (cadr range) 0))
            ((and (cadr range) (not (integerp (cadr range)))) (refuse "whole-number" (from-maxima (cadr range))))
            (t (setq f (derivative f (letter (car range)) (or (cadr range) 1))))))))

; By each of several letters: of a list, a matrix with a row for each entry.
(defun derivatives-by (f letters)
  (make-list-of (if (is-list f) (mapcar (lambda (part) (derivatives-by part letters)) (cdr f))
                    (mapcar (lambda (x) (derivative f (letter x) 1)) letters))))

(defun derivative (f x times)
  (cond ((is-call f 'mlist 'mequal) (cons (car f) (mapcar (lambda (part) (derivative part x times)) (cdr f))))
        ((not (symbolp x))
         (let ((letter (letter-for x))) (put-letter letter x (derivative (put-letter x letter f) letter times))))
        ((is-call f 'piecewise)
         (loop repeat times do (setq f (derivative-of-pieces f x)))
         f)
        (t (prepare-derivatives f times)
           (let ((value (attempted '$diff f x times)))
             (if (or (null value) (has-noun value '%derivative))
                 (derivative (or (in-cases f x) (refuse "noderivative")) x times)
                 (without-needless-i (shortest value (if (is-polynomial-fraction value x) '($ratsimp $factor) '($ratsimp)))))))))

; Where pieces meet, neither of them knows the slope: |x| has none at 0.
(defun derivative-of-pieces (f x)
  (flet ((with-values (of) (list* (car f) (make-list-of (mapcar (lambda (piece) (make-list-of (list (funcall of (cadr piece)) (caddr piece)))) (cdadr f)))
                                  (mapcar of (cddr f)))))
    (let ((slopes (with-values (lambda (value) (derivative value x 1)))))
      (flet ((look-where-pieces-meet ()
               (dolist (at (borders-of f x))
                 (let ((slope (slope-at f x at)) (condition (call-of 'mequal x at)))
                   (unless (eq (compare-values (value-of-branch slopes x at) slope) 'yes)
                     (setq slopes (list* (car slopes)
                                         (make-list-of (cons (make-list-of (list slope condition))
                                                             (remove condition (cdadr slopes) :test 'alike1 :key 'caddr)))
                                         (cddr slopes))))))))
        (let ((*is-generic* t)) (at-points (letters-of-turns f x) 1 #'look-where-pieces-meet)))
      slopes)))
(defun value-of-branch (f x at) (or (attempt (maxima-substitute at x (branch-at f x (real-at at)))) '$und))
; f''(0), where other pieces may have no value: sin(1/x).
(defun derivative-at (f x times at &optional (slopes (derivative f x times)))
  (let ((number (real-at at)))
    (cond ((is-call at 'mequal 'mlist) ; f''({x = 0, x = 2})
           (if (freeof x slopes) slopes (cons (car at) (mapcar (lambda (part) (derivative-at f x times part slopes)) (cdr at)))))
          ((and number (has-known-turns f x) (some (lambda (turn) (is-zero-at turn x number)) (turns-in f)))
           (slope-at (if (= times 1) f (derivative f x (1- times))) x at))
          ((and number (has-known-turns slopes x)) (value-of-branch slopes x at))
          (t (maxima-substitute at x slopes)))))
(defun slope-at (f x at)
  (flet ((from (side name)
           (let* ((rise (difference (branch-beside f x at side) (value-of-branch f x at)))
                  (outcome (catch 'refused (list 'found (one-limit (divided rise (difference x at)) x at name)))))
             (if (and (eq (car outcome) 'found) (not (member (cadr outcome) '($inf $minf)))) (cadr outcome) '$und))))
    (let ((slope (from 1 '$plus))) (if (eq (compare-values slope (from -1 '$minus)) 'yes) slope '$und))))
; What is asked about a letter that goes to 0 is asked about 0, and holds beside it: so the integral of e^(t x - x) has a
; derivative by t at 0.
(defun with-signs-at (letter at calculation)
  (with-options nil
    (loop
      (let* ((question (catch 'asked (return (funcall calculation)))) (answers (cdr question)) (subject (cadar answers))
             (there (evaluate (subst (from-maxima at) letter subject :test 'equal))) (sign (lasting-sign there)))
        (cond ((alike1 there (evaluate subject)) (throw 'asked question))
              ((eql sign 0) (refuse "unsure"))
              (t (suppose (or (find-if (lambda (answer) (member (car answer) (case sign (1 '(|Greater| |Unequal|)) (-1 '(|Less| |Unequal|))))) answers)
                              (throw 'asked (cons '|Question| (subst (from-maxima there) subject answers :test 'equal)))))))))))
; The places where one of its turns is zero, as far as they are known exactly; and whether that is all.
(defun borders-of (f x)
  (let ((borders nil))
    (dolist (turn (remove-if (lambda (turn) (freeof x turn)) (turns-in f)) (values (sort borders '< :key 'real-at) t))
      (unless (is-polynomial-fraction turn x) (return nil))
      (dolist (solution (cdr (attempted '$solve (let ((whole ($xthru turn))) (times ($num whole) ($denom whole))) x))) ; 1/x turns at 0, too
        (let ((at (caddr solution)))
          (cond ((or (involves at x) (null (number-at at))) (return-from borders-of nil))
                ((real-at at) (pushnew at borders :test 'alike1))))))))

; An absolute value, a sign, a step, the larger of two and a function with cases follow another formula where
; something has passed zero: these are the turns. Of two places without one between them both have the same formula.
(defun turns-in (f)
  (unless (atom f)
    (append (case (caar f)
              ((mabs %signum $unit_step) (list (cadr f)))
              (($max $min) (loop for (a . others) on (compared-in f) append (mapcar (lambda (b) (difference a b)) others)))
              (($floor $ceiling) (list (call-of '%sin (times '$%pi (cadr f)))))
              (piecewise (loop for piece in (cdadr f) append (differences-in (caddr piece)))))
            (loop for part in (cdr f) append (turns-in part)))))
(defun compared-in (e) (if (is-call e '$max '$min) (mapcan 'compared-in (copy-list (cdr e))) (list e))) ; a, x and b of min(max(a, x), b)
(defun differences-in (fact)
  (cond ((atom fact) nil)
        ((is-call fact 'mand 'mor 'mnot) (loop for part in (cdr fact) append (differences-in part)))
        (t (list (difference (cadr fact) (caddr fact))))))
(defun letters-of-turns (f x) (remove x (variables-in (make-list-of (turns-in f)))))
(defun has-known-turns (f x &optional (is-known (constantly t)))
  (let ((turns (turns-in f)))
    (and turns (every (lambda (turn) (and (null (remove x (variables-in turn))) (funcall is-known turn))) turns))))
(defun branch-at (f x point)
  (flet ((value (e) (with-value (x point) (real-at e))) (part (e) (branch-at e x point)))
    (if (or (atom f) (freeof x f)) f
        (let ((inside (and (member (caar f) '(mabs %signum $unit_step $floor $ceiling)) (value (cadr f)))))
          (cond ((is-call f 'piecewise)
                 (let ((piece (with-value (x point) (find-if (lambda (piece) (holds (caddr piece))) (cdadr f))))) (part (if piece (cadr piece) (or (caddr f) 0)))))
                ((is-call f '$max '$min)
                 (let ((values (mapcar #'value (cdr f))))
                   (if (member nil values) f (part (nth (position (reduce (if (is-call f '$max) 'max 'min) values) values) (cdr f))))))
                ((null inside) (simplifya (cons (list (caar f)) (mapcar #'part (cdr f))) nil))
                (t (case (caar f)
                     (mabs (if (< inside 0) (times -1 (part (cadr f))) (part (cadr f))))
                     (%signum (round (signum inside)))
                     ($floor (floor inside)) ($ceiling (ceiling inside))
                     (t (if (< inside 0) 0 1)))))))))
; Near 0, floor(1/x) has no formula that stays.
(defun branch-beside (f x at side)
  (let ((branches (mapcar (lambda (h) (branch-at f x (place-beside at side h))) '(1d-6 0.39d-6 0.23d-6))))
    (if (every (lambda (other) (alike1 other (car branches))) (cdr branches)) (car branches) f)))
; However large q is, min(x, q) is q far out, but min(x, q, 1000) may be both.
(defun branch-far-out (f x at)
  (let ((letters (letters-of-turns f x)))
    (when (if letters (and (places-of-turns f x) (is-settled f x)) (has-known-turns f x (lambda (turn) (is-polynomial-fraction turn x))))
      (at-points letters 1 (lambda () (setq f (branch-at f x (if (eq at '$inf) 1d9 -1d9))))))
    f))
; Whether all that it turns by but x has one sign, and so have these differences, also where letters are large or small.
(defun is-settled (f x &optional differences)
  (every 'lasting-sign (append differences (remove-if-not (lambda (turn) (freeof x turn)) (turns-in f)))))
; With 0 < a assumed, 0 lies before a load that begins at a.
(defun piece-that-holds (e)
  (if (not (is-call e 'piecewise)) e
      (loop for (nil piece condition) in (cdadr e)
            do (cond ((has-noun condition 'mequal 'mnotequal) (return e)) ; of x = 0 maxima says that it is false
                     ((eq t (attempted '$is condition)) (return piece))
                     ((not (eq t (attempted '$is (call-of 'mnot condition)))) (return e)))
            finally (return (or (caddr e) 0)))))
(define |Piecewise| (&rest arguments) (piece-that-holds (cons '(piecewise simp) arguments)))
(define |If| (condition then else) (piece-that-holds (list '(piecewise simp) (make-list-of (list (make-list-of (list then condition)))) else)))
; Beside letters, as a load that stands at a, they have to follow each other wherever that is.
(defun in-cases (f x)
  (let ((letters (letters-of-turns f x)) (found nil))
    (if (null letters) (cases-here f x)
        (progn (at-points letters 8 (lambda () (push (cases-here f x) found)))
               (let ((borders (and (car found) (mapcar (lambda (piece) (caddr (caddr piece))) (cdadar found)))))
                 (and borders (every (lambda (other) (alike1 other (car found))) found)
                      (is-settled f x (loop for (a b) on borders while b collect (difference b a))) (car found)))))))
(defun cases-here (f x)
  (multiple-value-bind (borders are-all) (borders-of f x)
    (when (and borders are-all)
      (let* ((numbers (mapcar 'real-at borders))
             (middles (append (list (1- (car numbers))) (loop for (a b) on numbers while b collect (/ (+ a b) 2)) (list (1+ (car (last numbers)))))))
        (list '(piecewise simp)
              (make-list-of (loop for at in borders for middle in middles collect (make-list-of (list (branch-at f x middle) (call-of 'mlessp x at)))))
              (branch-at f x (car (last middles))))))))

; That of an integral which is written by error functions of complex numbers.
(defun without-needless-i (e)
  (let ((real (and (involves e '$%i) (in-time (real-form ($expand e)))))) (if (and real (not (involves real '$%i)) (are-same e real)) real e)))
(defun has-noun (e &rest nouns) (and (consp e) (or (member (caar e) nouns) (some (lambda (part) (apply 'has-noun part nouns)) (cdr e)))))

; For ways that never change a value.
(defun shortest (expression ways)
  (let ((best expression) (size (size-of expression)))
    (when (< size 200)
      (dolist (way ways)
        (let ((other (plain (attempted way expression))))
          (when (and other (< (size-of other) size)) (setq best other size (size-of other))))))
    best))

; Integrals.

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
  (let ((ranges (remove-if (lambda (r) (is-call r 'rule)) ranges-and-options)) (options (remove-if-not (lambda (r) (is-call r 'rule)) ranges-and-options)))
    (loop for (range . outer) on (from-inside (or ranges (list (only-letter f))))
          do (with-options (append options (mapcan 'facts-of-range outer))
               (setq f (if (is-list range) (definite-integral f (letter-alone (cadr range)) (caddr range) (cadddr range))
                           (antiderivative f (letter-alone range))))))
    f))

(defun antiderivative (f x)
  (cond ((is-list f) (make-list-of (mapcar (lambda (part) (antiderivative part x)) (cdr f))))
        ((freeof x f) (times f x))
        (t (or (known-antiderivative f x) (refuse "noantiderivative")))))

; Error functions of (1 + i) x are Fresnel's integrals, which are real.
(defun with-fresnel (e)
  (if (atom e) e
      (let* ((parts (mapcar 'with-fresnel (cdr e))) (real (and (is-call e '%erf) (attempted '$realpart (car parts)))) (imaginary (and real ($imagpart (car parts))))
             (unit (cond ((null real) nil) ((is-zero (difference imaginary real)) '$%i) ((is-zero (plus imaginary real)) (difference '$%i)))))
        (if unit
            (let ((x (divided (times 2 real) (raised '$%pi '((rat simp) 1 2)))))
              (times (plus 1 unit) (difference (call-of '%fresnel_c x) (times unit (call-of '%fresnel_s x)))))
            (simplifya (cons (list (caar e)) parts) nil)))))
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
(defun without-bars (e)
  (cond ((atom e) e) ((is-call e 'mabs) (cadr e)) (t (simplifya (cons (list (caar e)) (mapcar 'without-bars (cdr e))) nil))))
; The first one whose derivative has the right values, at positive and negative points.
(defun known-antiderivative (f x)
  (let ((*is-generic* t) (best nil))
    (flet ((look (f way)
             (unless best
               (let ((found (attempt (funcall way f))))
                 (when (and found (not (has-noun found '%integrate)) (can-be-shown found))
                   (dolist (form (list #'identity #'real-form (lambda (e) (with-logarithm-of-root e x)) #'without-bars))
                     (let ((candidate (and (not best) (funcall form found))))
                       (when (and candidate (not (involves candidate '$%i)) (is-antiderivative candidate f x)) (setq best candidate))))
                   (when (and (not best) (involves f '$%i) (is-antiderivative found f x)) (setq best found)))))))
      (flet ((plain-way (f) (let (($domain '$real) ($logabs (not (involves f '$%i)))) ($integrate f x)))
             (risch-way (f) (plain ($risch f x))))
        (in-time
          (when (has-number-raised f) (look (in-powers-of-e f) (lambda (f) (antiderivative-by-letters f x #'plain-way))))
          (look f #'plain-way)
          (unless best (look (plain (attempted '$ratsimp f)) #'plain-way))
          (unless best (look (plain (attempted '$trigreduce f)) #'plain-way))
          (unless best (look (plain (attempted '$expand f)) #'plain-way))
          (unless best (look f (lambda (f) (antiderivative-from-middle f x #'plain-way))))
          (unless best (look f (lambda (f) (antiderivative-by-inverse f x #'plain-way))))
          (unless best (look f #'risch-way))
          (unless best (look f (lambda (f) (antiderivative-by-letters f x #'plain-way))))
          (unless best (look f (lambda (f) (special-antiderivative f x))))
          (unless best (look f (lambda (f) (bessel-antiderivative f x))))
          (when best (setq best (without-jumps best x)))
          ; For b^2 > 8 that of 1/(x^2 + b x + 2) has logarithms, which jump where b^2 < 8. That for b^2 < 8 has an angle, and is right for all b.
          (when (and best (has-noun best '%log) (jumps best f x))
            (let ((former best))
              (setq best nil)
              (clearsign)
              (look f (lambda (f) (let ((*is-generic* 'negative)) (without-jumps (plain-way f) x))))
              (when (or (null best) (jumps best f x)) (setq best former)))))))
    (if best (with-plain-bases (without-constants (without-needless-bars (shortest-verified best f x)) x)) (antiderivative-in-cases f x))))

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
            (t (simplifya (cons (list (caar e)) (mapcar 'with-plain-bases (cdr e))) nil))))))

; Each piece begins where the one before ends, as the mass of a planet with a core does.
(defun antiderivative-in-cases (f x)
  (let ((cases (in-cases f x)) (former nil) (border nil))
    (flet ((next (piece)
             (let* ((whole (or (if (freeof x piece) (times piece x) (known-antiderivative piece x)) (return-from antiderivative-in-cases nil)))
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
         (simplifya (cons (list (caar e)) (mapcar (lambda (part) (without-jumps part x)) (cdr e))) nil))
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
              (case (sign-where-real p) (1 (angle p q)) (-1 (difference (angle (difference p) (difference q))))))))))))
; That of sqrt(a^2 - 1), whether a is larger than 1 or not.
(defun sign-where-real (e)
  (let ((signs nil))
    (at-points (variables-in e) 8 (lambda () (let ((value (real-at e))) (when value (pushnew (round (signum value)) signs)))) t)
    (and (null (cdr signs)) (car signs))))
(defun turned-by (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((is-call e '%sin '%cos) (list (cadr e)))
        ((is-call e '%tan) (list (times 2 (cadr e))))
        (t (remove-duplicates (mapcan (lambda (part) (turned-by part x)) (cdr e)) :test 'alike1))))

; Whether it changes more from one place to the next than f lets it, where letters have small or large values.
(defun jumps (whole f x)
  (let ((letters (remove x (variables-in f))) (step 0.11d0))
    (flet ((look ()
             (loop for at from -4d0 to 4d0 by step
                   for former = nil then value for former-slope = nil then slope
                   for value = (with-value (x at) (number-at whole)) for slope = (with-value (x at) (number-at f))
                   when (and former value former-slope slope (is-near slope former-slope 0.5d0) ; and no pole is between them
                              (> (abs (- value former)) (* 3 step (+ 0.1d0 (abs slope)))))
                     do (return-from jumps t))))
      (when letters (at-points letters 4 (lambda () (look) (some-turns-away letters #'look)) t))
      nil)))

; Maxima knows more of (x + 3) e^(-x^2) than of x e^(-(x - 3)^2).
(defun antiderivative-from-middle (f x way)
  (let ((middle (middle-of-bell f x)))
    (when middle (maxima-substitute (difference x middle) x (funcall way ($expand (maxima-substitute (plus x middle) x f)))))))
(defun middle-of-bell (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((is-power-of-e e)
         (let* ((slope ($diff (caddr e) x)) (curve ($diff slope x)))
           (and (freeof x curve) (not (eql curve 0)) (plain ($ratsimp (divided (maxima-substitute 0 x slope) (times -1 curve)))))))
        (t (some (lambda (part) (middle-of-bell part x)) (cdr e)))))

; Maxima knows more of x e^(-a x) than of x e^(-(3 + 2 sqrt(2)) x).
(defun antiderivative-by-letters (f x way)
  (let ((numbers nil))
    (labels ((put (e)
               (cond ((or (atom e) (is-rational e)) e)
                     ((and (freeof x e) (not (has-variables e)) (real-at e))
                      (cdr (or (assoc e numbers :test 'alike1) (car (push (cons e (letter-for (list e))) numbers)))))
                     (t (simplifya (cons (list (caar e)) (mapcar #'put (cdr e))) nil)))))
      (let ((found (funcall way (put ($factor f)))))
        (loop for (number . letter) in numbers do (setq found (maxima-substitute number letter found)))
        (and numbers found)))))

; At many points. Were it negative elsewhere, the logarithm would have the same derivative there.
(defun is-always-positive (e)
  (let ((x (variables-in e)))
    (and x (null (cdr x))
         (loop for i from -40 to 40
               always (let ((value (with-value ((car x) (* 0.37d0 i)) (real-at e)))) (and value (> value 0)))))))

(defun without-needless-bars (e)
  (cond ((atom e) e)
        ((and (is-call e 'mabs) (is-always-positive (cadr e))) (cadr e))
        (t (simplifya (cons (list (caar e)) (mapcar 'without-needless-bars (cdr e))) nil))))

; That of ln(1 + x t)/t is -Li2(-x t), which is real, and not ln(-x t) ln(1 + x t) + Li2(1 + x t).
(defun reflected (e)
  (cond ((or (atom e) (is-index e)) e)
        ((and (is-call e 'mqapply) (is-call (cadr e) '$li) (eql (cadadr e) 2))
         (let* ((u (caddr e)) (rest (difference 1 u)))
           (difference (divided (raised '$%pi 2) 6) (plus (times (call-of '%log u) (call-of '%log rest)) (list '(mqapply simp) (cadr e) rest)))))
        (t (simplifya (cons (list (caar e)) (mapcar 'reflected (cdr e))) nil))))
(defun shortest-verified (found f x)
  (let ((best found) (size (size-of found)))
    (dolist (way '(reflected $ratsimp $trigsimp $factor $expand))
      (let ((other (plain (attempted way found))))
        (when (and other (< (size-of other) size) (is-antiderivative other f x)) (setq best other size (size-of other)))))
    best))
(defun without-constants (e x)
  (let ((expanded (if (is-call e 'mplus) e nil)))
    (if expanded (sum-of-all (remove-if (lambda (term) (freeof x term)) (cdr expanded))) e)))

(defun is-antiderivative (candidate f x)
  (let ((slope (attempted '$diff candidate x)))
    (and slope (not (has-noun slope '%derivative)) (are-same slope f))))

; Integrals that have names: of sin(a x)/x and its like.
(defun special-antiderivative (f x)
  (let* ((factor (product-of-all (remove-if-not (lambda (e) (freeof x e)) (factors-in f)))) (f (divided f factor))
         (g (plain ($ratsimp (times f x))))
         (found (cond ((and (is-call g '%sin '%cos) (is-multiple (cadr g) x))
                       (call-of (if (is-call g '%sin) '%expintegral_si '%expintegral_ci) (cadr g)))
                      ((and (is-power-of-e g) (is-multiple (caddr g) x)) (call-of '%expintegral_ei (caddr g)))
                      ((alike1 f (raised (call-of '%log x) -1)) (call-of '%expintegral_li x)))))
    (and found (times factor found))))
; Bessel functions of whole orders are sums of those of order 0 and 1 times powers of x, and so are their derivatives: with these two
; signs, f0' = s1 f1 and f1' = s2 f0 - f1/x. An antiderivative such as x J1(x) is looked for among these sums.
(defvar *bessel-signs* '((%bessel_j -1 1) (%bessel_y -1 1) (%bessel_i 1 1) (%bessel_k -1 -1)))
(defun bessel-calls (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((assoc (caar e) *bessel-signs*) (list e))
        (t (mapcan (lambda (part) (bessel-calls part x)) (cdr e)))))
(defun bessel-antiderivative (f x)
  (let* ((calls (bessel-calls f x)) (function (caaar calls)) (inside (caddar calls)))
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
  (unless (and from to) (refuse "range"))
  (cond ((is-list f) (make-list-of (mapcar (lambda (part) (definite-integral part x from to)) (cdr f))))
        ; The ends don't see the letter of the integral: from 0 to t, e^-t is 1 - e^-t.
        ((or (involves from x) (involves to x))
         (let ((inner (variable-of '|inner|))) (definite-integral (maxima-substitute inner x f) inner from to)))
        ((has-impulse f x) (sum-of-all (mapcar (lambda (term) (integral-of-impulse term x from to)) (terms-in ($expand f)))))
        ((remove x (variables-in (make-list-of (list f from to)))) (or (integral-with-whole-letters f x from to) (integral-with-letters f x from to)))
        (t (integral-of-numbers f x from to))))

; Of f(x) delta(g(x)) each zero of g has its share, f/|g'|, where it lies between the ends.
(defun has-impulse (e x) (has-call-with x e '$delta))
(defun integral-of-impulse (term x from to)
  (let ((impulse (find-if (lambda (factor) (and (is-call factor '$delta) (involves factor x))) (factors-in term))))
    (flet ((step-before (end place)
             (case end ($inf 1) ($minf 0)
               (t (if (is-zero (difference end place)) (refuse "unsure") (call-of '$unit_step (difference end place)))))))
      (if (null impulse) (if (has-impulse term x) (refuse "unsure") (definite-integral term x from to))
          (let ((share (divided term (times impulse (call-of 'mabs ($diff (cadr impulse) x))))))
            (sum-of-all (loop for place in (or (and (is-polynomial-fraction (cadr impulse) x) (explicit-solutions (cadr impulse) x)) (refuse "unsure"))
                              unless (involves place '$%i)
                                collect (times (maxima-substitute place x share) (difference (step-before to place) (step-before from place))))))))))

; First the number, then the formula that has this value. That of a real integral is real in all its parts. Who gives decimals
; doesn't wait long for one.
(defun integral-of-numbers (f x from to &aux (*doubt* 0d0))
  (multiple-value-bind (number is-sure size) (number-of-integral f x from to)
    (when (eq number 'diverges) (refuse "diverges"))
    (let ((*is-generic* t)
          (*longest-search* (if (and is-sure *has-decimals*) internal-time-units-per-second *longest-search*)))
      (in-time
        (dolist (candidate (integral-candidates f x from to))
          (let* ((value (attempt (funcall candidate))) (at (and value (not (has-noun value '%integrate '%limit '%at)) (number-at value))))
            (when (and at number (or (involves f '$%i) (not (involves value '$%i))) (<= (abs (- at number)) (* (if is-sure 1d-8 1d-4) size)) (can-be-shown value))
              (return-from integral-of-numbers (simplest value)))))))
    (unless is-sure
      (return-from integral-of-numbers (simplest (or (in-time (integral-by-limit f x from to)) (refuse "unsure")))))
    (unless *has-decimals* (note "decimals"))
    (setq *has-decimals* t)
    (maxima-number (in-sure-digits number))))

; Maxima looks for that of e^(-10 x) sin(50 x)^2 for half a minute, and knows the antiderivative at once.
(defun integral-candidates (f x from to)
  (list (lambda () (gaussian-integral f x from to))
        (lambda () (let ((whole (and (has-number-raised f) (known-antiderivative f x)))) (and whole (difference-at-ends whole x from to))))
        (lambda () (in-part-of-time (attempted '$integrate f x from to)))
        (lambda () (let (($domain '$real)) (in-part-of-time (attempted '$integrate f x from to))))
        (lambda () (integral-beside-place f x from to))
        (lambda () (let ((whole (known-antiderivative f x))) (and whole (difference-at-ends whole x from to))))
        (lambda () (let ((whole (antiderivative-between-turns f x))) (and whole (difference-at-ends whole x from to))))
        (lambda () (integral-in-pieces f x from to))
        (lambda () (known-integral f x from to))))

; That of sqrt(1 - cos(x)), a part of a cycloid, is -2 sin(x)/sqrt(1 - cos(x)) from 0 to 2 pi, where it jumps.
(defun antiderivative-between-turns (f x)
  (let ((root (find-if 'is-radical (factors-in f))) (angle (car (turned-by f x))))
    (when (and root angle) (times -2 f ($diff (cadr root) x) (raised root -2) (raised ($diff angle x) -2)))))
; Where ln(x) begins at a, it needs no value at 0.
(defun piece-at (f x at)
  (if (not (is-call f 'piecewise)) f
      (flet ((placed (piece) (make-list-of (list (cadr piece) (maxima-substitute at x (caddr piece))))))
        (piece-that-holds (list* (car f) (make-list-of (mapcar #'placed (cdadr f))) (cddr f))))))
(defun end-value (f x at side)
  (if (member at '($inf $minf)) (attempted '$limit (branch-far-out f x at) x at '$minus)
      (let ((value (attempt (maxima-substitute at x (piece-at f x at)))))
        (if (and value (or (variables-in at) (has-number-everywhere value))) value
            (attempted '$limit (if (has-known-turns f x) (branch-beside f x at (if (eq side '$minus) -1 1)) f) x at side)))))
(defun has-number-everywhere (e) ; which 0^a has not
  (at-points (variables-in e) 8 (lambda () (unless (number-at e) (return-from has-number-everywhere nil))))
  t)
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
                 (let* ((piece (branch-at f x (+ (real-at place) side))) (whole (if (freeof x piece) (times piece x) (known-antiderivative piece x))))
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

; Exactly known places between the ends where a turn or the cosine of half an angle is zero.
(defun inner-places (f x from to)
  (let ((a (finite-end from -1)) (b (finite-end to 1)) (places nil))
    (labels ((gather (inside)
               (dolist (solution (catch 'refused (let ((*notes* nil) (*has-decimals* nil)) (solve-single (list (list '(mequal simp) inside 0)) x))))
                 (when (consp solution)
                   (loop for k from -20 to 20
                         for value = (maxima-substitute k '$%z1 (car solution)) for at = (real-at value)
                         when (and at (< (+ a 1d-9) at (- b 1d-9))) do (pushnew value places :test 'alike1)))))
             (look (e)
               (when (consp e)
                 (when (and (is-call e '%sin '%cos) (involves e x)) (gather (plus 1 (call-of '%cos (cadr e)))))
                 (mapc #'look (cdr e)))))
      (mapc #'gather (remove-if (lambda (turn) (freeof x turn)) (turns-in f)))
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

; Integrals whose value has a name though the antiderivative has none: a x^p/(E^(b x) - 1).
(defun known-integral (f x from to)
  (when (and (eql from 0) (eq to '$inf))
    (let* ((rate (exponential-rate f x)) (above (and rate (plain (attempted '$ratsimp (times f (difference (raised '$%e (times rate x)) 1))))))
           (power (and above (plain (attempted '$ratsimp (divided (times x ($diff above x)) above))))) (factor (and power (divided above (raised x power)))))
      (when (and factor (is-rational power) (freeof x factor))
        (times factor (call-of '%gamma (plus 1 power)) (call-of '%zeta (plus 1 power)) (raised rate (difference -1 power)))))))
(defun exponential-rate (e x)
  (cond ((atom e) nil)
        ((and (is-power-of-e e) (involves e x) (is-multiple (caddr e) x)) (plain ($ratsimp (divided (caddr e) x))))
        (t (some (lambda (part) (exponential-rate part x)) (cdr e)))))

(defun breaks-between (f x a b &aux (close (* 1d-9 (- b a))))
  (let ((places (append (list a) (remove-if-not (lambda (at) (< a at b)) *far-places*) (list b))))
    (sort (remove-if-not (lambda (at) (< (+ a close) at (- b close))) (breaks-of f x places)) '<)))

; Where an exponent or what stands below a line turns, the function may have a peak that is too narrow to be met by chance.
(defun peaks-between (f x a b)
  (let ((peaks nil)
        (places (if (and a b) (loop for i from 0 to 40 collect (+ a (* (- b a) (/ i 40d0))))
                    (remove-if-not (lambda (at) (and (or (null a) (< a at)) (or (null b) (< at b)))) *places-of-all-sizes*))))
    (labels ((gather (e)
               (unless (or (freeof x e) (has-angle e x))
                 (let ((slope (slope-of e x)))
                   (loop for (from value to) in (and slope (changes-between slope x places))
                         for place = (change-between slope x from value to) when (stands-alone slope x place) do (push place peaks)))))
             (look (e)
               (when (consp e)
                 (when (is-call e 'mexpt) (gather (if (freeof x (cadr e)) (caddr e) (cadr e))))
                 (mapc #'look (cdr e)))))
      (look f))
    peaks))
(defvar *places-of-all-sizes*
  (let ((sizes (loop for power from -30 to 30 by 1/2 collect (* 1.23d0 (expt 10d0 power))))) (append (mapcar '- (reverse sizes)) sizes)))

(defun end-at (end) (if (member end '($inf $minf)) nil (or (real-at end) (refuse "range"))))
; The number, or diverges; whether it is sure; and by what size it is compared with others.
(defun number-of-integral (f x from to &aux (f (in-powers-of-e f)))
  (if (involves f '$%i) (number-of-complex-integral f x from to) (number-of-real-integral f x from to)))
(defun number-of-complex-integral (f x from to)
  (let ((sum 0d0) (sum-of-sizes 0d0) (are-sure t))
    (loop for part in (list (attempted '$realpart f) (attempted '$imagpart f)) for unit in '(1 #c(0d0 1d0))
          do (multiple-value-bind (value is-sure size) (and part (not (involves part '$%i)) (number-of-real-integral part x from to))
               (unless (numberp value) (return-from number-of-complex-integral value))
               (incf sum (* unit value)) (incf sum-of-sizes size) (unless is-sure (setq are-sure nil))))
    (values sum are-sure sum-of-sizes)))
(defun number-of-real-integral (f x from to)
  (let ((a (end-at from)) (b (end-at to)))
    (cond ((eq from to) (values 0d0 t 0d0))
          ((or (eq from '$inf) (eq to '$minf) (and a b (> a b)))
           (multiple-value-bind (value is-sure size) (number-of-real-integral f x to from)
             (values (if (numberp value) (- value) value) is-sure size)))
          (t (let ((unit (unit-of-places f x a b)))
               (if (= unit 1) (number-between f x from to)
                   (flet ((in-units (end) (if (end-at end) (divided end (number-of unit)) end)))
                     (number-between (times (number-of unit) (maxima-substitute (times (number-of unit) x) x f)) x
                                     (in-units from) (in-units to)))))))))

; An atom ends at 10^-10 m, a line of light lies at 10^15 Hz: the unit in which f counts at about 1, a power of two, so that
; no digit changes. What counts as far as one can see, as sin(x/1000)/x does, is measured by its angles.
(defun unit-of-places (f x a b)
  (let* ((places (remove-if-not (lambda (at) (and (or (null a) (< a at)) (or (null b) (< at b))))
                                (append *places-of-all-sizes* (peaks-between f x a b))))
         (far-away (* 1d-3 (reduce 'max places :key 'abs :initial-value 0d0))) (best 0) (most 0) (most-far-away 0))
    (dolist (at places)
      (let ((weight (abs (* at (or (value-where f x at) 0)))))
        (when (> weight most) (setq best (abs at) most weight))
        (when (> (abs at) far-away) (setq most-far-away (max most-far-away weight)))))
    (cond ((>= most-far-away (* 1d-3 most)) (rational (/ (or (whole-turn f x) (* 2 pi-number)) 2 pi-number)))
          ((or (< 1d-27 best 1d-3) (< 1d3 best 1d27)) (expt 2 (round (log best 2))))
          (t 1))))

; The borders of cases lie before the tail, which would jump there.
(defun number-between (f x from to)
  (let* ((a (end-at from)) (b (end-at to))
         (peaks (append (peaks-between f x a b)
                        (remove-if (lambda (at) (or (and a (<= at a)) (and b (>= at b)))) (mapcar 'real-at (or (borders-of f x) (places-of-turns f x))))))
         (low (or a (- (reduce 'min peaks :initial-value (min 0d0 (or b 0d0))) 1)))
         (high (or b (+ (reduce 'max peaks :initial-value (max 0d0 (or a 0d0))) 1)))
         (breaks (breaks-between f x low high))
         (inner (append breaks (remove-if (lambda (p) (find-if (lambda (other) (is-near p other 1d-9)) (list* low high breaks))) peaks)))
         (places (append (list low) (sort inner '<) (list high))) (sum 0d0) (sum-of-sizes 0d0) (is-sure t))
    (flet ((exactly (place) (cond ((eql place a) from) ((eql place b) to) (t (fraction-of place))))
           (gather (value &optional sure size)
             (cond ((eq value 'diverges) (return-from number-between 'diverges))
                   ((null value) (return-from number-between nil)))
             (incf sum value) (incf sum-of-sizes (or size (abs value))) (unless sure (setq is-sure nil))))
      (loop for (p q) on places while q do (multiple-value-call #'gather (piece-of-integral f x (exactly p) (exactly q))))
      (unless a (multiple-value-call #'gather (tail-of-integral f x low -1)))
      (unless b (multiple-value-call #'gather (tail-of-integral f x high 1))))
    (values (if (< (abs sum) (* 1d-13 sum-of-sizes)) 0d0 sum) is-sure sum-of-sizes)))

; Near an end the function may grow, but less than 1/distance does, and far away it has to fall faster: else it diverges, or is
; slow, as x^-0.99 is, of which numbers never see enough. Each size, f(h) h, is that of a place so many times as near or far. The nearest
; may tell little: pi/2, where sec(x) has its pole, is a double.
(defun end-of-sizes (sizes times)
  (let ((falls (and (notany 'null sizes) (notany 'zerop sizes) (loop for (a b) on sizes while b collect (/ (log (/ a b)) (log times))))))
    (cond ((null falls) nil) ((some (lambda (fall) (> fall 0.05d0)) falls) nil) ((< (reduce 'min falls) 1d-4) 'diverges) (t 'slow))))
; e^(1/h) soon has no numbers.
(defun end-beside (function length)
  (let ((sizes (loop for part in '(1d-6 1d-8 1d-10 1d-12) for h = (* part (min 1 length)) collect (let ((v (funcall function h))) (and v (* h (abs v)))))))
    (if (and (member nil sizes) (grows-beyond-numbers (lambda (p) (let ((v (funcall function (/ 1 p)))) (and v (/ v p p)))) (/ 1 length))) 'diverges
        (end-of-sizes sizes 100))))

; Where f has no value at an end, it is written anew for the distance from there: right beside 1 nothing is left of
; the digits of x^2 - 1, but all of those of h^2 + 2 h. Those of ln(1 + h) are calculated with more digits. Where none get lost,
; as in (n^2/(n^2 + 1))^(n^3), the value is not worked out exactly, which has millions of digits.
(defun beside-end (f x end close)
  (unless (or (with-value (x (real-at end)) (and (real-at f) (not (loses-digits f 1d-9)))) (real-at (attempt (maxima-substitute end x f))))
    (let ((beside (attempt (plain ($ratsimp (maxima-substitute (plus x end) x f))))))
      (flet ((short (distance) (value-where beside x distance))
             (long (distance) (with-value (x distance) (value-of-many-digits beside))))
        (let ((value (and beside (short close))) (sure (and beside (long close))))
          (cond ((and sure (not (and value (is-near value sure 1d-12)))) #'long)
                (beside #'short)))))))
(defun value-of-many-digits (f)
  (let ((value (with-many-digits f (points-of (variables-in f))))) (and value (real-at (attempted '$float value)))))
(defun piece-of-integral (f x from to)
  (let* ((a (real-at from)) (b (real-at to)) (close (* 1d-2 (- b a)))
         (behind-a (beside-end f x from (* 1d-7 close))) (before-b (beside-end f x to (* -1d-7 close))))
    (labels ((at (point from-a from-b)
               (cond ((and behind-a from-a (< from-a close) (= point (+ a from-a))) (funcall behind-a from-a))
                     ((and before-b from-b (< from-b close) (= point (- b from-b))) (funcall before-b (- from-b)))
                     (t (value-where f x point)))))
      (let ((ends (list (end-beside (lambda (h) (at (+ a h) h nil)) (- b a)) (end-beside (lambda (h) (at (- b h) nil h)) (- b a)))))
        (cond ((member 'diverges ends) 'diverges)
              ((member 'slow ends) nil)
              (t (catch 'no-value (complete-integral #'at a b))))))))

; Over many short pieces when one is not enough.
(defun complete-integral (function a b)
  (multiple-value-bind (value is-sure size) (integral-over function a b)
    (if (or is-sure (null value)) (values value is-sure size)
        (let ((sum 0d0) (sum-of-sizes 0d0) (all t) (step (/ (- b a) 8)))
          (dotimes (i 8)
            (multiple-value-bind (part part-sure part-size) (integral-over function (+ a (* i step)) (+ a (* (1+ i) step)))
              (unless part (return-from complete-integral nil))
              (incf sum part) (incf sum-of-sizes part-size) (unless part-sure (setq all nil))))
          (values sum (or all (<= (abs (- sum value)) (* 1d-8 sum-of-sizes))) sum-of-sizes)))))

; To infinity: by 1/t, or in steps whose sums are drawn to their limit where the function swings. Far out e^x is too large for a
; double, though e^x/(e^x - 1)^2 is none.
(defun tail-of-integral (f x start sign &aux (power (power-of-angles f x)))
  (if (< power 2) (tail-with-steady-angles f x start sign)
      (let ((place (times sign (raised x (divided 1 power)))))
        (tail-with-steady-angles (divided (times (maxima-substitute place x f) (raised x (divided 1 power))) (times power x)) x (expt (abs start) power) 1))))
; What turns faster and faster, as sin(x^2), turns steadily with x^2.
(defun power-of-angles (f x)
  (reduce 'max (mapcar (lambda (angle) (if (is-polynomial-fraction angle x) ($hipow ($expand angle) x) 1)) (turned-by f x)) :initial-value 1))
(defun tail-with-steady-angles (f x start sign)
  (flet ((at (point) (with-value (x (* sign point)) (or (real-at f) (value-of-many-digits f)))))
    (let* ((begin (abs (* sign start)))
           (begin (if (> (* sign start) 0) (* sign start) 1d0))
           (steady-turn (whole-turn f x)) (turn (or steady-turn (* 2 pi-number)))
           (far (loop for p in '(1d3 1.7d4 3.1d5 7.7d6) collect (largest-from #'at p turn))) (end (end-of-sizes (cdr far) 20)))
      (declare (ignorable begin))
      (cond ((grows-beyond-numbers #'at begin) 'diverges)
            ((some 'null far) nil)
            ((and end (not (swings #'at))) (if (eq end 'slow) nil end))
            ((swings #'at)
             ; The last place is 25 times as far as the one before. What turns faster and faster, as sin(e^x), needn't fall.
             (let ((falls (<= (fourth far) (* 23 (third far)))))
               (multiple-value-bind (value is-sure fades) (if (and steady-turn (not falls)) nil (tail-by-steps #'at begin falls))
                 (if fades (values value is-sure) 'diverges))))
            (t (multiple-value-bind (value is-sure size)
                   (complete-integral (lambda (s from-a from-b) (declare (ignore from-b))
                                        (let* ((u (or from-a s)) (v (at (/ 1 u)))) (and v (/ v u u))))
                                      0d0 (/ 1 begin))
                 (multiple-value-bind (other is-other-sure) (if is-sure nil (tail-by-turns #'at begin turn))
                   (if is-other-sure (values other t) (values value is-sure size)))))))))
; The size of p f(p) within a turn, which begins as all others do. One place alone may be where sin(pi p) is zero, as it
; is at all whole numbers.
(defun largest-from (function place turn)
  (let ((sizes (loop for i below 13 collect (let* ((p (* turn (+ (fceiling place turn) (/ (+ i 0.3d0) 13)))) (v (funcall function p))) (and v (* p (abs v)))))))
    (and (notany 'null sizes) (reduce 'max sizes))))
; That of sin(x)^2/x^2, which is smooth from turn to turn.
(defun tail-by-turns (function begin turn)
  (slow-sum (lambda (i)
              (multiple-value-bind (value is-sure)
                  (integral-over (lambda (p a b) (declare (ignore a b)) (funcall function p)) (+ begin (* i turn)) (+ begin (* (1+ i) turn)))
                (and is-sure value)))
            0 9))
; After which all angles have turned as a whole, as after 2 those of sin(pi x) and cos(3 pi x), or else the slowest one.
(defun whole-turn (f x)
  (let ((rates (mapcar (lambda (angle) (abs (or (real-at ($diff angle x)) 0))) (turned-by f x))))
    (unless (or (null rates) (some 'zerop rates))
      (let* ((slowest (reduce 'min rates))
             (count (reduce 'lcm (mapcar (lambda (rate) (denominator (rationalize (coerce (/ rate slowest) 'single-float)))) rates))))
        (/ (* 2 pi-number (if (< count 100) count 1)) slowest)))))
(defun swings (function)
  (let ((changes 0) (former nil))
    (loop for i from 0 to 60 do (let ((v (funcall function (+ 50 (* i 0.7d0)))))
                                  (when (and v former (/= 0 v) (not (eq (plusp v) (plusp former)))) (incf changes))
                                  (when v (setq former v))))
    (> changes 3)))
; The last number before there is none, as of e^x, is still larger than those before it.
(defun grows-beyond-numbers (function begin)
  (let* ((p (if (funcall function (* 4 begin)) begin (* 1d-3 begin))) ; e^(1000 x) has few numbers from 0.7 on
         (sizes (loop for v = (funcall function p) repeat 100 while v
                      collect (* p (abs v)) do (setq p (if (= p (fround p)) (fceiling (* 1.3d0 p)) (* 1.3d0 p))))))
    (and (> (length sizes) 4) (> (car (last sizes)) 1d20) (apply '< (last sizes 3))
         (loop for q = p then (* 2 q) repeat 20 never (funcall function q))))) ; 1000^k/k! falls again
; What doesn't become smaller has no sum, though its limit would be drawn to one: that of 1 - 3 + 9 - 27 to 1/4.
(defun become-smaller (sizes)
  (let ((third (floor (length sizes) 3)))
    (<= (reduce 'max (last sizes third)) (* 0.95d0 (reduce 'max (subseq sizes 0 third))))))
; Half a turn of what swings, where its signs change regularly, as those of sin(b x)/x.
(defun half-turn (function)
  (let* ((changes (loop for p from 50d0 by 0.1d0 repeat 1000
                        for former = nil then value for value = (funcall function p)
                        when (and former value (< (* (signum former) (signum value)) 0))
                          collect (- p (* 0.1d0 (/ value (- value former))))))
         (steps (loop for (a b) on changes while b collect (- b a))))
    (if (and (cdr steps) (< (- (reduce 'max steps) (reduce 'min steps)) 1d-2)) (/ (reduce '+ steps) (length steps)) pi-number)))
; Over whole turns the steps of sin x are nothing, so that parts of them are looked at.
(defun tail-by-steps (function begin &optional fades)
  (let* ((sums nil) (sum 0d0) (step (half-turn function)) (part-of-step (* 0.38d0 step)) (sizes nil) (are-sure t))
    (flet ((part (from to)
             (multiple-value-bind (value is-sure) (integral-over (lambda (p a b) (declare (ignore a b)) (funcall function p)) from to)
               (unless is-sure (setq are-sure nil)) ; as where there is a pole
               (or value (return-from tail-by-steps nil)))))
      (dotimes (i 24)
        (let* ((from (+ begin (* i step))) (first (part from (+ from part-of-step))))
          (push (abs first) sizes)
          (push (incf sum (+ first (part (+ from part-of-step) (+ from step)))) sums))))
    (when (or fades (become-smaller (nreverse sizes)))
      (multiple-value-bind (value is-sure) (drawn-to-limit (nreverse sums)) (values value (and is-sure are-sure) t)))))

; Wynn's epsilon algorithm. Sure where values of two of its rows agree; the best one differs least from those beside it. A sum
; that stands still has yet to arrive where other terms follow, as every second one of a square wave.
(defun drawn-to-limit (sums)
  (let* ((row (without-rests sums)) (below (mapcar (constantly 0d0) (cons 0 row))) (noise (* 1d-14 (reduce 'max sums :key 'abs)))
         (best (car (last sums))) (former best) (off nil) (depth 0) (is-sure (null (cdr row))))
    (flet ((end () (return-from drawn-to-limit (if is-sure (surely best (+ noise (or off 0))) best))))
      (loop while (cdr row)
            do (let ((next (loop for (a b) on row for under in (cdr below) while b
                                 collect (cond ((/= a b) (+ under (/ 1 (- b a))))
                                               ((evenp depth) (setq best a off 0 is-sure t) (end))
                                               (t (end))))))
                 (setq below row row next)
                 (incf depth)
                 (when (evenp depth)
                   (let* ((value (car (last row))) (distance (loop for other in (cons former (last row 7)) maximize (abs (- value other)))))
                     (when (is-near former value 1d-9) (setq is-sure t))
                     (when (or (null off) (and (cdr row) (< distance off))) (setq best value off distance))
                     (setq former value)))))
      (end))))
(defun without-rests (sums)
  (let ((size (reduce 'max sums :key 'abs)))
    (loop for former = nil then sum for sum in sums unless (and former (is-near sum former 1d-15 size)) collect sum)))

; From 0 to pi, that of cos(n x) cos(x) is 0 for a whole n, but for n = 1. This the formula for any n tells, which has no value there.
(defun integral-with-whole-letters (f x from to)
  (let ((letters (remove-if-not (lambda (v) (attempted '$featurep v '$integer)) (variables-in f))) (value nil))
    (when (and letters (or (has-angle f x) (involves f '$%i)))
      (dolist (letter letters) (attempted '$remove letter '$integer))
      (unwind-protect (catch 'asked (catch 'refused (setq value (integral-with-letters f x from to)))) (mapc 'be-whole letters))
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

; Letters have values at some points, where the formula and the number have to agree. What is found for positive ones
; often holds for all; only otherwise somebody is asked.
(defun integral-with-letters (f x from to &aux (f (with-roots-of-squares f)))
  (let ((value (let ((*is-generic* t)) (integral-that-agrees f x from to))))
    (unless (or *is-generic* (and value (agrees-with-number value f x from to nil)))
      (setq value (or (and (null value) (integral-where-finite f x from to)) (integral-that-agrees f x from to) (integral-of-smooth f x from to)
                      (and value (ask-for-signs (make-list-of (list f from to)) x (lambda () (agrees-with-number value f x from to t)))))))
    (unless value (refuse "unsure"))
    (unless (assoc "convergent" *notes* :test 'equal) (when (diverges-somewhere f x from to) (note "convergent")))
    (without-needless-i (simplest value))))
; That of e^(a x) up to infinity has a value for a < 0 alone, and that of 1/(x^2 - a^2) none for any a. Questions are answered for letters
; where it has one. What comes of that has to hold for others, too: for a small q, max(x, q, 1000) is max(x, 1000).
(defun integral-where-finite (f x from to &aux (letters (remove x (variables-in (make-list-of (list f from to))))) (place nil) (is-endless t))
  (flet ((look (function)
           (at-all-sizes letters
             (lambda ()
               (multiple-value-bind (number is-sure size) (catch 'refused (number-of-integral f x from to))
                 (if (and (numberp number) is-sure) (funcall function number size) (unless (eq number 'diverges) (setq is-endless nil)))))
             :times 2 :size (lambda () (if (< (next-random) 0.5d0) 1d-4 1d4)))))
    (catch 'found
      (look (lambda (number size) (declare (ignore number size)) (throw 'found (setq place (mapcar (lambda (v) (get v 'point)) letters))))))
    (cond (place (let* ((*is-generic* (lambda (e) (at-values letters place (lambda () (< (or (real-at e) 1) 0)))))
                        (value (integral-that-agrees f x from to)))
                   (when value
                     (look (lambda (number size)
                             (unless (is-near (or (number-at value) 0) number 1d-6 size) (return-from integral-where-finite nil)))))
                   value))
          (is-endless (refuse "diverges")))))
; As that of 1/(a x + b) from 0 to 1 does where a and b have other signs, though few points show it, and that of b^x up to 0 for b < 1.
(defun diverges-somewhere (f x from to)
  (let ((letters (remove x (variables-in (make-list-of (list f from to))))))
    (labels ((look () (when (eq (catch 'refused (number-of-integral f x from to)) 'diverges) (return-from diverges-somewhere t)))
             (look-where-it-breaks () (when (breaks-inside f x from to) (look))))
      (at-points letters 40 (lambda () (look-where-it-breaks) (some-turns-away letters #'look-where-it-breaks)))
      (when (intersection '($inf $minf) (list from to))
        (at-points letters 4
          (lambda ()
            (at-values letters (mapcar (lambda (v) (/ 1 (get v 'point))) letters) (lambda () (when (every 'holds *assumptions*) (look)))))
          t))
      nil)))
(defun breaks-inside (f x from to)
  (let ((a (finite-end from -1)) (b (finite-end to 1))) (and (/= a b) (breaks-between f x (min a b) (max a b)))))

; No numbers tell of the normal variable with mean 170 up to q, which is nothing for small ones. What is smooth, as its antiderivative
; is, needs none.
(defun integral-of-smooth (f x from to)
  (let ((whole (and (is-smooth f) (equal (variables-in f) (list x)) (known-antiderivative f x))))
    (when (and whole (is-smooth whole))
      (let ((value (difference-at-ends whole x from to))) (and value (not (has-noun value '%limit)) (notany (lambda (end) (involves value end)) '($inf $minf $ind $und)) value)))))
(defun is-smooth (e)
  (cond ((or (atom e) (not (has-variables e))) t)
        ((is-call e 'mexpt) (and (or (eq (cadr e) '$%e) (typep (caddr e) '(integer 0))) (every 'is-smooth (cdr e))))
        ((is-call e 'mplus 'mtimes '%erf '%sin '%cos) (every 'is-smooth (cdr e)))))

; sqrt(a^2 + 2 a x + x^2) as sqrt((a + x)^2), so that people are asked for the sign of a + x.
(defun with-roots-of-squares (e)
  (flet ((is-square (factor) (or (is-rational factor) (and (is-call factor 'mexpt) (integerp (caddr factor)) (evenp (caddr factor))))))
    (cond ((atom e) e)
          ((and (is-call e 'mexpt) (is-rational (caddr e)) (is-call (cadr e) 'mplus))
           (let ((product (attempted '$factor (cadr e))))
             (if (every #'is-square (factors-in product)) (raised product (caddr e)) e)))
          (t (simplifya (cons (list (caar e)) (mapcar 'with-roots-of-squares (cdr e))) nil)))))

; One that is real in all its parts comes before any other.
(defun integral-that-agrees (f x from to)
  (let ((found nil))
    (in-time
      (dolist (candidate (integral-candidates f x from to))
        (let ((value (unwind-protect (attempt (funcall candidate)) (clearsign))))
          (when (and value (not (has-noun value '%integrate '%limit '%at)) (agrees-with-number value f x from to (eq *is-generic* t)))
            (unless (and found (involves value '$%i)) (setq found value))
            (when (or (involves f '$%i) (not (involves value '$%i))) (return))))))
    found))

; Where f turns, the ends also lie some turns away. For k = -2, sqrt(x^2 + k) has no integral from 1 to 2, but for k = -1/2, and
; 1/(k (1 - x)^2) one from 0 to b for small b. That of e^(-a x) up to infinity is 1/a wherever it is finite.
(defun agrees-with-number (value f x from to only-positive)
  (let* ((good 0) (bad 0) (is-endless nil) (letters (remove x (variables-in (make-list-of (list f from to)))))
         (ends (and (has-angle f x) (remove x (variables-in (make-list-of (list from to)))))))
    (labels ((look (size-of-letters)
               (multiple-value-bind (number is-sure size) (catch 'refused (number-of-integral f x from to))
                 (let ((at (number-at value)))
                   (cond ((not (numberp number))
                          (when (eq number 'diverges)
                            (when (or (and (real-at from) (real-at to)) (breaks-inside f x from to)) (setq is-endless t))
                            (when at (note "convergent")))
                          (when (= size-of-letters 1) (some-turns-away letters (lambda () (look 1/4)) 1/4)))
                         ((and (or is-endless (/= size-of-letters 1)) (not is-sure))) ; as that of x^a from 0 on for a near -1
                         ((and at (is-near at number 1d-6 size)) (incf good))
                         (t (incf bad)))))))
      (at-points letters (if only-positive 4 8)
        (lambda ()
          (look 1)
          (when ends (some-turns-away ends (lambda () (look 4)))))
        only-positive)
      ; Few of them tell of |x|^a from 1 to a for -1 < a < 0, where most negative ones have none. Far out numbers would take long.
      (when (and is-endless (not only-positive) (> good 0) (= bad 0)) (at-usual-sizes letters (lambda () (look 1)))))
    (and (> good 0) (= bad 0))))

(define |NIntegrate| (f range)
  (unless (and (is-list range) (cdddr range)) (refuse "arguments" '|NIntegrate|))
  (setq *has-decimals* t *doubt* 0d0)
  (multiple-value-bind (number is-sure) (number-of-integral f (letter-alone (cadr range)) (caddr range) (cadddr range))
    (cond ((eq number 'diverges) (refuse "diverges")) (is-sure (in-sure-digits number)) (t (refuse "unsure")))))

; Limits.

(define |Limit| (f place &rest options)
  (unless (and (is-call place 'rule 'mequal 'mlist) (cddr place)) (refuse "arguments" '|Limit|))
  (let* ((x (letter (cadr place))) (at (caddr place)) (side (side-of options)))
    (with-options options (if (member at '($inf $minf)) (limit-of-turns f x at) (limit-at f x at side)))))
; The sign of (-2)^n takes turns, and that of (-1)^(n (n + 1)/2) does so every second time: the limit is the same with each of the signs.
(defun limit-of-turns (f x at)
  (let ((limits (mapcar (lambda (turn) (limit-at turn x at nil))
                        (remove-duplicates (loop for i from 8 to 15 collect (with-sign-of-turn f x i)) :test 'alike1))))
    (if (every (lambda (other) (is-one-value other (car limits))) (cdr limits)) (car limits) (refuse "nolimit"))))
; Powers of what can be negative are real for whole exponents alone.
(defun with-sign-of-turn (f x i)
  (cond ((or (atom f) (freeof x f)) f)
        ((and (is-call f 'mexpt) (freeof x (cadr f)))
         (let ((sign (lasting-sign (cadr f))) (count (maxima-substitute i x (caddr f))))
           (unless (eql sign 1) (be-whole x))
           (if (and (eql sign -1) (integerp count)) (times (expt -1 (mod count 2)) (raised (difference (cadr f)) (caddr f))) f)))
        (t (simplifya (cons (list (caar f)) (mapcar (lambda (part) (with-sign-of-turn part x i)) (cdr f))) nil))))
(know-name '|Direction|)
(defun side-of (options)
  (let* ((option (find (variable-of '|Direction|) options :key (lambda (o) (and (consp o) (cadr o)))))
         (direction (and option (from-maxima (caddr option)))))
    (cond ((member direction '("FromAbove" -1) :test 'equal) '$plus)
          ((member direction '("FromBelow" 1) :test 'equal) '$minus))))

(defun limit-at (f x at side)
  (cond ((member at '($inf $minf)) (one-limit f x at nil))
        (side (one-limit f x at side))
        (t (let* ((above (is-defined-beside f x at 1)) (below (is-defined-beside f x at -1)))
             (if (eq above below)
                 (let ((right (one-limit f x at '$plus)) (left (one-limit f x at '$minus)))
                   (if (is-one-value left right) right (refuse "nolimit-sides" (from-maxima (make-list-of (list left right))))))
                 (limit-from-one-side f x at above))))))
; For positive letters. ln(a x)/x lies on the other side of 0 where a < 0, and is endless in the other direction.
(defun limit-from-one-side (f x at is-above)
  (destructuring-bind (side other-side beyond) (if is-above '($plus $minus -1) '($minus $plus 1))
    (let ((value (one-limit f x at side)))
      (ask-for-signs (make-list-of (list f at)) x
        (lambda () (or (not (is-defined-beside f x at beyond)) (is-limit value f x at other-side t))))
      value)))
(defun is-one-value (a b) (or (alike1 a b) (are-same a b)))

(defun place-beside (at side h) (case at ($inf (/ 1 h)) ($minf (/ -1 h)) (t (let ((p (number-at at))) (and p (+ p (* side h)))))))
; Where it has no number, as where that is too large for one, it may still be defined. With x > 0 nothing lies below 0.
(defun is-defined-beside (f x at side)
  (let ((is-there nil))
    (at-points (remove x (variables-in f)) 3
      (lambda ()
        (let ((p (place-beside at side 1d-3)))
          (when (and p (with-value (x p) (and (every 'holds *assumptions*) (or (real-at f) (null (number-at f)))))) (setq is-there t))))
      t)
    is-there))

(defun one-limit (f x at side)
  (cond ((member at '($inf $minf)) (setq f (branch-far-out f x at)))
        ((and (real-at at) (has-known-turns f x)) (setq f (branch-beside f x at (if (eq side '$minus) -1 1)))))
  (let ((step (step-in f x))) (if step (limit-beside-step step f x at side) (smooth-limit f x at side))))
; floor(x) is x and some letter that is never large: floor(x)/x has the limit that it has for any letter.
(defun step-in (f x)
  (unless (or (atom f) (freeof x f)) (if (is-call f '$floor '$ceiling '%round) f (some (lambda (part) (step-in part x)) (cdr f)))))
(defun limit-beside-step (step f x at side)
  (let ((letter (letter-for step)) (value nil))
    (catch 'asked (catch 'refused (setq value (one-limit (resimplify (put-letter step (plus (cadr step) letter) f)) x at side))))
    (if (and value (not (involves value letter))) value (refuse "unsure"))))
(defun smooth-limit (f x at side)
  ; What is found for positive letters often holds for all, or does with sqrt(a^2) as it is; only otherwise somebody is asked.
  ; Maxima doesn't see n^n e^-n in (n/e)^n.
  (flet ((generic ()
           (let ((*is-generic* t))
             (or (found-limit f x at side)
                 (let ((other (attempted '$radcan f))) (and other (not (alike1 other f)) (found-limit other x at side))))))
         (for-all (value) (and value (is-limit value f x at side nil) value)))
    (let ((value (if *is-generic* (generic)
                     (or (for-all (generic)) (for-all (let (($radexpand nil)) (generic))) (found-limit f x at side)))))
      (cond ((null value) (refuse "unsure")) ((atom value) value) (t (simplest value))))))
; Where there is none for letters without a special value, others may have one: (1 - d)^t.
(defun found-limit (f x at side)
  (let* ((value (or (value-there f x at side)
                    (plain (unwind-protect (cond ((member at '($inf $minf)) (attempted '$limit f x at))
                                                 (side (attempted '$tlimit f x at side)) ; by series, where there are any: others may take forever
                                                 (t (attempted '$tlimit f x at)))
                             (clearsign)))))
         (has-none (is-no-limit value)))
    (cond (has-none (setq value (limit-by-slopes f x at)))
          ((or (null value) (has-noun value '%limit)) (setq value (limit-by-series f x at side))))
    (cond ((and value (not (is-no-limit value)) (is-limit value f x at side *is-generic*)) value)
          ((and (or has-none (member value '($inf $minf))) (limit-between f x at side)))
          (*is-generic* nil)
          ((or has-none (is-no-limit value)) (refuse (if (has-limit-for-some f x at side) "unsure" "nolimit")))
          (t (when value (ask-for-signs (make-list-of (list f at)) x (lambda () (is-limit value f x at side t))))
             (refuse "unsure")))))
; Maxima takes x (1 + sin(x)) for endless, which comes back to 0 again and again. What is endless is larger everywhere far out than before.
(defun moves-on (f x at side)
  (flet ((values-at (distance)
           (loop for i from 1 to 24 for p = (place-beside at (if (eq side '$minus) -1 1) (* distance (+ 1 (* 0.137d0 i))))
                 for value = (and p (value-where f x p)) when value collect value)))
    (let ((far (values-at 1d-2)) (near (values-at 1d-4)))
      (and far near (or (> (reduce 'min near) (reduce 'max far)) (< (reduce 'max near) (reduce 'min far)))))))
; Maxima says that x^(2 + sin(x)) has none, which lies between x and x^3, and goes where both go.
(defun limit-between (f x at side)
  (let* ((place (case at ($inf x) ($minf (times -1 x)) (t (plus at (divided (if (eq side '$minus) -1 1) x)))))
         (f (maxima-substitute place x f)) (swing (swing-in f x)) (letter (letter-for (list f))) (steady (and swing (put-letter swing letter f)))
         (*assumptions* (list* (call-of 'mgreaterp x 10) (call-of 'mgreaterp letter -1) (call-of 'mlessp letter 1) *assumptions*)))
    (when (and steady (lasting-sign ($diff steady letter)))
      (flet ((end (value) (unless-refused (one-limit (maxima-substitute value letter steady) x '$inf nil))))
        (let ((low (end -1))) (and low (is-one-value low (end 1)) low))))))
(defun swing-in (f x)
  (unless (or (atom f) (freeof x f)) (if (is-call f '%sin '%cos) f (some (lambda (part) (swing-in part x)) (cdr f)))))
; Nor has sqrt(a x^2) - 2 x one for it, without a question for a.
(defun has-limit-for-some (f x at side)
  (let ((letters (remove x (variables-in (make-list-of (list f at))))) (found nil))
    (flet ((put (e) (let ((*is-generic* t)) (dolist (v letters e) (setq e (maxima-substitute (divided (round (* 10 (get v 'point))) 10) v e))))))
      (when letters
        (at-points letters 4 (lambda () (let ((*is-generic* t)) (unless found (setq found (in-part-of-time (attempt (found-limit (put f) x (put at) side)))))))))
      found)))
(defun is-no-limit (value) (member value '($und $ind $infinity)))
; Most functions have their limit as their value, whatever the letters in it are.
(defun value-there (f x at side)
  (let ((value (and (not (member at '($inf $minf))) (attempt (plain (maxima-substitute at x f))))))
    (and value (is-limit value f x at side nil) value)))
; That of 0/0, which maxima takes for endless in (arctan(x + h) - arctan(x))/h.
(defun limit-by-slopes (f x at)
  (let* ((whole (attempted '$xthru f)) (above ($num whole)) (below ($denom whole)))
    (unless (or (null whole) (freeof x below) (member at '($inf $minf)))
      (loop repeat 3
            do (setq above (slope-of above x) below (slope-of below x))
            while (and above below (not (eql below 0)))
            thereis (attempt (plain (maxima-substitute at x (divided above below))))))))
(defun limit-by-series (f x at side)
  (declare (ignore side))
  (let ((s (attempted '$tlimit f x at))) (and s (not (has-noun s '%limit)) (plain s))))

; Beside 10^-12 abs(x)/x a number such as 10^-6 is large.
(defun number-before (f) (if (and (is-call f 'mtimes) (is-rational (cadr f))) (cadr f) 1))
(defun is-limit (value f x at side only-positive)
  (flet ((nearer (number-of distances) (comes-nearer number-of distances value f x at side only-positive)))
    (or (nearer 'number-at '(1d-2 1d-3 1d-4 1d-5))
        (nearer 'sure-number-at '(1d-2 1d-3 1d-4 1d-5))
        ; ln(x)^5/sqrt(x) rises for long before it falls.
        (and (member at '($inf $minf)) (in-part-of-time (nearer 'long-number-at '(1d-5 1d-6 1d-10 1d-20 1d-40 1d-80)))))))
; The nearer, the closer: as near as there are numbers, of which e^t has none beyond t = 709.
(defun comes-nearer (number-of distances value f x at side only-positive)
  (let ((good 0) (bad 0) (sign (if (eq side '$minus) -1 1)))
    (at-points (remove x (variables-in (make-list-of (list f at)))) (if only-positive 4 8)
      (lambda ()
        (flet ((values-at (distances)
                 (loop for h in distances
                       for p = (place-beside at sign h)
                       for v = (and p (with-value (x p) (funcall number-of f))) when v collect v)))
          (let* ((target (if (member value '($inf $minf)) value (number-at value)))
                 (values (values-at distances))
                 (nearest (last (if (cdddr values) values (values-at '(1d-1 5d-2 2d-2 1d-2 5d-3 2d-3))) 2)))
            (cond ((null target))
                  ((member target '($inf $minf))
                   (when values
                     (if (and (grows-on (mapcar (lambda (v) (* (if (eq target '$inf) 1 -1) (realpart v))) values)) (or (null (swing-in f x)) (moves-on f x at side)))
                         (incf good) (incf bad))))
                  ((cdr nearest)
                   (destructuring-bind (far near) (mapcar (lambda (v) (abs (- v target))) nearest)
                     (if (or (<= far (* 1d-3 (max (abs (real-at (number-before f))) (abs target)))) (< near (* 0.8d0 far))) (incf good) (incf bad))))))))
      only-positive)
    (and (> good 0) (= bad 0))))
; Without an end, as ln(x) does: 5 - 1/x rises less and less.
(defun grows-on (values)
  (let ((steps (last (mapcar '- (cdr values) values) 2)))
    (and (> (car (last values)) 2) (apply '<= values) (or (null (cdr steps)) (> (cadr steps) (* 0.7d0 (car steps)))))))

; Series.

(define |Series| (f range)
  (unless (and (is-list range) (cdddr range)) (refuse "arguments" '|Series|))
  (let* ((x (letter (cadr range))) (at (caddr range)) (order (whole (cadddr range))) (*is-generic* t)
         (series (or (series-that-agrees f x at order nil)
                     (in-simplest-terms (let (($radexpand nil)) (series-that-agrees f x at order t)))
                     (refuse "unsure"))))
    (plus series (raised (simplifya (list '($order) (distance-from at x)) nil) (number-of (power-of-rest series x at order))))))
(defun distance-from (at x) (if (member at '($inf $minf)) (raised x -1) (difference x at)))
; That of sqrt(x) exp(x) begins half a power later.
(defun power-of-rest (series x at order)
  (+ order (/ 1 (reduce 'lcm (mapcar (lambda (term) (denominator (power-of (distance-from at x) term))) (terms-in series))))))
(defun series-that-agrees (f x at order only-positive)
  (let ((series (plain (attempted '$taylor f x at order)))) (and series (is-series series f x at order only-positive) series)))
(defun in-simplest-terms (sum) (if (is-call sum 'mplus) (sum-of-all (mapcar 'simplest (cdr sum))) (and sum (simplest sum))))
(setf (get '$order 'head) '|O|)
(setf (get '|O| 'operator) '$order)
; Of a sum with an O, which comes last.
(defun in-rising-powers (terms)
  (let* ((last (remove-if-not 'is-order terms)) (order (car last)) (distance (cadr (if (is-call order 'mexpt) (cadr order) order))))
    (append (stable-sort (reverse (remove-if 'is-order terms)) '< :key (lambda (term) (power-of distance term))) last)))
(defun is-order (term) (is-call (if (is-call term 'mexpt) (cadr term) term) '$order))
(defun power-of (base term)
  (cond ((alike1 term base) 1)
        ((is-call base 'mexpt) (- (power-of (cadr base) term))) ; far away, 1/x
        ((is-call term 'mtimes) (reduce '+ (mapcar (lambda (factor) (power-of base factor)) (cdr term))))
        ((and (is-call term 'mexpt) (alike1 (cadr term) base) (is-rational (caddr term))) (fraction-from (caddr term)))
        (t 0)))

(defun is-series (series f x at order only-positive)
  (let ((good 0) (bad 0) (rest (difference f series)) (power (power-of-rest series x at order)))
    (at-points (remove x (variables-in (make-list-of (list f at)))) (if only-positive 3 8)
      (lambda ()
        (dolist (side '(1 -1))
          (flet ((fades (distance number-of least)
                   (let ((errors (loop for h in (list distance (/ distance 2)) for p = (place-beside at side h)
                                       collect (and p (with-value (x p) (funcall number-of rest))))))
                     (if (member nil errors) 'unknown (< (abs (second errors)) (max least (* (abs (first errors)) 1.3d0 (expt 0.5d0 power))))))))
            (case (or (fades 0.02d0 'number-at 1d-11) (fades 1d-3 'sure-number-at 0)) ((t) (incf good)) ((nil) (incf bad))))))
      only-positive)
    (and (> good 0) (= bad 0))))

(define |Normal| (series)
  (let ((terms (terms-in series)))
    (if (notany 'is-order terms) series
        (let ((plain (remove-if 'is-order (in-rising-powers terms)))) (if (cdr plain) (cons '(written) plain) (or (car plain) 0))))))

; Sums and products.

(defun iterated (f ranges-and-options one)
  (let ((ranges (remove-if (lambda (r) (is-call r 'rule)) ranges-and-options)))
    (unless ranges (refuse "range"))
    (with-options (remove-if-not (lambda (r) (is-call r 'rule)) ranges-and-options)
      (dolist (range (from-inside ranges) f)
        (unless (is-list range) (refuse "range"))
        (let* ((bounds (cddr range)) (from (if (cdr bounds) (car bounds) 1)) (to (if (cdr bounds) (cadr bounds) (car bounds))))
          (unless to (refuse "range"))
          (setq f (funcall one f (letter (cadr range)) from to)))))))

(define |Sum| (f &rest ranges) (iterated f ranges 'sum-of))
(define |Product| (f &rest ranges) (iterated f ranges 'product-of))

(defun terms-of (f k from to) (loop for i from from to to collect (plain (maxima-substitute i k f))))

(defun sum-of (f k from to)
  (cond ((and (integerp from) (integerp to) (< (- to from) 5000)) (sum-of-all (terms-of f k from to)))
        ((and (integerp from) (eq to '$inf)) (infinite-sum f k from))
        ((eq from '$minf)
         (let ((back (maxima-substitute (times -1 k) k f)))
           (if (eq to '$inf) (plus (infinite-sum f k 0) (infinite-sum back k 1)) (sum-of back k (times -1 to) '$inf))))
        ((and (eq to '$inf) (variables-in from)) (infinite-sum (maxima-substitute (plus k from) k f) k 0))
        (t (let* ((n (if (integerp to) (variable-of '|place|) to)) (value (closed-sum f k from n)))
             (unless (and value (is-sum-for-all value f k from n '+)) (refuse "unsure"))
             (from-maxima value) ; refuses harmonic numbers, which would be added up term by term
             (when (and (is-variable to) (integerp from)) (look-at-first-sums value f k from to))
             (mapc 'be-whole (variables-in (make-list-of (list from to)))) ; so that (-1)^(2 m) is 1
             (with-first-places (resimplify (maxima-substitute to n value)) 'sum-of f k from to)))))

; That of (-1)^k binomial(n, k) from 0 to n is 0, but for n = 0.
(defun look-at-first-sums (value f k from to)
  (loop for n from (max 0 (1- from)) to (1+ from)
        when (eq 'no (compare-values (or (attempt (maxima-substitute n to value)) '$und) (sum-of-all (terms-of (maxima-substitute n to f) k from n))))
          do (note "others-where" (from-maxima (difference to n)))))
(defun closed-sum (f k from to)
  (or (closed-sum-of-all f k from to)
      (let ((terms ($expand f)))
        (when (is-call terms 'mplus)
          (let ((sums (mapcar (lambda (term) (closed-sum-of-all term k from to)) (cdr terms))))
            (and (notany 'null sums) (simplest (sum-of-all sums) :deep t)))))))
(defun closed-sum-of-all (f k from to)
  (need "simplify_sum")
  (let* ((*is-generic* t) ($gamma_expand t) ; 1/n! from 2 on: e - 2
         (value (or (let ((v (attempted '$simplify_sum (list '(%sum simp) f k from to)))) (and v (not (has-noun v '%sum)) v))
                    (let (($simpsum t)) (let ((v (attempted '$nusum f k from to))) (and v (not (has-noun v '%sum)) v))))))
    (and value (simplest (with-plain-powers (plain value)) :deep t))))

; (1/q)^n is q^-n, for whole n, and the sine of n times the angle of cos(x) + i sin(x) that of n x.
(defun with-plain-powers (e)
  (cond ((atom e) e)
        ((and (is-call e '%atan2 '$atan2) (is-call (cadr e) '%sin) (alike1 (caddr e) (call-of '%cos (cadadr e)))) (cadadr e))
        ((and (is-call e 'mexpt) (is-call (cadr e) 'mexpt) (integerp (caddr (cadr e))))
         (raised (with-plain-powers (cadr (cadr e))) (times (caddr (cadr e)) (caddr e))))
        (t (simplifya (cons (list (caar e)) (mapcar 'with-plain-powers (cdr e))) nil))))

(defun is-sum-for-all (value f k from to operation)
  (or (is-sum value f k from to operation nil)
      (ask-for-signs (make-list-of (list f from to)) k (lambda () (is-sum value f k from to operation t)))))
; With numbers for the bounds, term by term: from 2 to n - 1 there are some, also where it is said as from m.
(defun is-sum (value f k from to operation only-positive)
  (let ((good 0) (bad 0) (least (if (integerp from) (max from 0) 0))
        (letters (remove k (variables-in (make-list-of (list f from to))))))
    (dolist (size '(3 4 7))
      (at-points letters (if only-positive 2 8)
        (lambda ()
          (dolist (bound (variables-in from)) (setf (get bound 'point) 2d0))
          (dolist (bound (variables-in to)) (setf (get bound 'point) (float (+ least size) 1d0)))
          (let* ((a (real-at from)) (b (real-at to)) (at (number-at value))
                 (terms (and a b (< (- b a) 5000)
                             (loop for i from (round a) to (round b) collect (with-value (k (float i 1d0)) (number-at f))))))
            (when (and at terms (notany 'null terms))
              (if (is-near at (apply operation terms) 1d-7 (if (eq operation '+) (reduce '+ terms :key 'abs) 0)) (incf good) (incf bad)))))
        only-positive))
    (and (> good 0) (= bad 0))))

; That of (-1)^k k binomial(n, k) up to n is 0, but for n = 1.
(defun with-first-places (value one f k from to &aux (n (variables-in to)))
  (when (and (integerp from) n (null (cdr n)))
    (flet ((is-other (place)
             (let ((last (maxima-substitute place (car n) to)) (there (attempt (plain (maxima-substitute place (car n) value)))))
               (and there (integerp last) (<= from last) (with-value ((car n) (float place 1d0)) (every 'holds *assumptions*))
                    (eq (compare-values there (unless-refused (funcall one (maxima-substitute place (car n) f) k from last))) 'no)))))
      (let ((others (loop for place from (max from 0) repeat 3 when (is-other place) collect (difference (car n) place))))
        (when others (note "others-where" (from-maxima (product-of-all others)))))))
  value)

(defun infinite-sum (f k from)
  (let ((letters (remove k (variables-in f))) (factor (number-before f)))
    (flet ((sure (value) (and value (is-infinite-sum value f k from letters) value)))
      (cond (letters (or (sure (closed-sum f k from '$inf)) (sure (rest-of-sum f k from)) (sure (sum-without-first f k from)) (refuse "unsure")))
            ((eql factor 1) (infinite-sum-of-numbers f k from))
            (t (times factor (infinite-sum-of-numbers (divided f factor) k from)))))))
; That of (-1)^k x^(2 k)/(2 k)! is cos(x) from 0 on, and cos(x) - 1 from 1 on.
(defun sum-without-first (f k from)
  (let ((whole (and (> from 0) (closed-sum f k 0 '$inf)))) (and whole (attempt (difference whole (sum-of-all (terms-of f k 0 (1- from))))))))
(defun infinite-sum-of-numbers (f k from &aux (*doubt* 0d0))
  (multiple-value-bind (number is-sure) (number-of-sum f k from)
    (when (eq number 'diverges) (refuse "diverges"))
    (let ((value (in-time (or (rest-of-sum f k from) (closed-sum f k from '$inf)))))
      (cond ((and value number (not (has-noun value '%sum)) (number-at value) (is-near (number-at value) number (if is-sure 1d-8 1d-5)) (can-be-shown value)) value)
            ((and number (recognised number is-sure)))
            (is-sure (note "decimals") (setq *has-decimals* t) (in-sure-digits number))
            (t (refuse "unsure"))))))

; Near a large number there is always such a fraction.
(defun recognised (number is-sure)
  (when is-sure
    (dolist (constant (list 1 '$%e '$%pi (raised '$%pi 2) (raised '$%e -1) (call-of '%log 2) (raised '$%pi 4)))
      (let* ((ratio (/ number (number-at constant))) (fraction (fraction-from (fraction-of (/ (fround (* ratio 5040)) 5040)))))
        (when (and (< 0 (abs (numerator fraction)) 10000000) (is-near ratio fraction 1d-12)) (return (times (number-of fraction) constant)))))))

; What is left of the sum up to n where all that depends on n is gone, as of q^k where |q| < 1.
(defun rest-of-sum (f k from)
  (let* ((n (variable-of '|place|)) (whole (closed-sum f k from n)) (terms (and whole ($expand whole))))
    (and whole (simplest (sum-of-all (remove-if (lambda (term) (involves term n)) (terms-in terms)))))))
(defun is-infinite-sum (value f k from letters)
  (let ((good 0) (bad 0) (diverges nil))
    (at-points letters 40
      (lambda ()
        (multiple-value-bind (number is-sure) (number-of-sum f k from)
          (let ((at (number-at value)))
            (when (eq number 'diverges) (setq diverges t))
            (when (and (numberp number) is-sure at) (if (is-near at number 1d-6) (incf good) (incf bad)))))))
    (when (and (> good 0) (= bad 0))
      (when diverges (note "convergent"))
      t)))

(defun number-of-sum (f k from)
  (if (involves f '$%i) (number-of-complex-sum f k from) (number-of-real-sum f k from)))
(defun number-of-complex-sum (f k from)
  (let ((sum 0d0) (are-sure t))
    (loop for part in (list (attempted '$realpart f) (attempted '$imagpart f)) for unit in '(1 #c(0d0 1d0))
          do (multiple-value-bind (value is-sure) (and part (not (involves part '$%i)) (if (eql part 0) (values 0d0 t) (number-of-real-sum part k from)))
               (unless (numberp value) (return-from number-of-complex-sum value))
               (incf sum (* unit value)) (unless is-sure (setq are-sure nil))))
    (values sum are-sure)))
(defun number-of-real-sum (f k from)
  (let* ((term (lambda (i) (with-value (k (float i 1d0)) (real-at f))))
         (far (mapcar (lambda (i) (largest-of-terms term (+ from i))) '(1000 10000 100000))))
    (cond ((grows-beyond-numbers term (max from 1)) 'diverges)
          ((and (notany 'null far) (> (third far) 0)
                (or (>= (/ (third far) (+ from 100000)) (* 0.998d0 (/ (second far) (+ from 10000))))
                    (and (>= (third far) (* 0.9d0 (second far))) (>= (second far) (* 0.9d0 (first far))) (is-of-one-sign term from))))
           ; The terms e^(-n/10^6) have yet to fall: their sum is finite, but not found in numbers.
           (let ((beyond (largest-of-terms term (expt 10 15)))) (if (and beyond (< beyond (* 0.9d0 (third far)))) nil 'diverges)))
          (t (let ((sum 0d0) (sums nil) (sizes nil))
               (loop for i from 0 to 340 ; sin(n/3)/n^2 has its limit in 40 sums far out, not in the first ones
                     do (let ((v (funcall term (+ from i))))
                          (unless v (return-from number-of-real-sum nil))
                          (incf sum v) (push sum sums) (push (abs v) sizes))
                        (when (>= i 40)
                          (cond ((and (/= sum 0) (is-near sum (nth 20 sums) 1d-15) (is-near sum (nth 7 sums) 1d-15)) (return-from number-of-real-sum (values sum t)))
                                ((and (= i 40) (is-of-one-sign term from))
                                 (multiple-value-bind (value is-sure) (sum-by-integral f k from)
                                   (return-from number-of-real-sum (if is-sure (values value t) (slow-sum term from))))))))
               (and (become-smaller (nreverse sizes)) (drawn-to-limit (nreverse (subseq sums 0 41)))))))))
; After Gregory: all terms from a place on are the integral from there and a half of the first term, but for some of the
; differences between them. Smooth ones have the same sum by any two places, and cos(pi n)^2/n^2 has not.
(defun sum-by-integral (f k from)
  (flet ((sum-by (place)
           (let ((terms (loop for i from from to (+ place 6) collect (or (with-value (k (float i 1d0)) (real-at f)) (return-from sum-by-integral nil)))))
             (multiple-value-bind (rest is-sure) (number-of-real-integral f k place '$inf)
               (unless is-sure (return-from sum-by-integral nil))
               (loop with following = (nthcdr (- place from) terms) for part in '(1/2 -1/12 1/24 -19/720 3/160 -863/60480)
                     do (incf rest (* part (car following))) (setq following (loop for (a b) on following while b collect (- b a))))
               (+ rest (reduce '+ terms :end (- place from)))))))
    (let ((near (sum-by (+ from 100))) (far (sum-by (+ from 200)))) (if (is-near near far 1d-9) (surely far (- far near))))))
; Times its place, of some beside each other: sin(3 n) takes 22 of them to turn.
(defun largest-of-terms (term from)
  (let ((sizes (loop for i from from repeat 25 collect (let ((v (funcall term i))) (and v (* from (abs v)))))))
    (and (notany 'null sizes) (reduce 'max sizes))))
(defun is-of-one-sign (term from)
  (let* ((values (loop for i from 50 to 60 collect (or (funcall term (+ from i)) 0d0)))
         (least (* 1d-9 (reduce 'max values :key 'abs))))
    (or (notany (lambda (v) (< v (- least))) values) (notany (lambda (v) (> v least)) values))))

; Sums of 2^n terms, drawn to their limit after Richardson. Those of 1000^k/k! e^-1000 begin with many zeros.
(defun slow-sum (term from &optional (most-doublings 13))
  (let ((rows nil) (sums nil) (sum 0d0) (i from) (previous nil))
    (loop for level from 3 to most-doublings
          do (loop while (< i (+ from (expt 2 level))) do (let ((v (funcall term i))) (unless v (return-from slow-sum nil)) (incf sum v)) (incf i))
             (when (and previous (/= sum 0) (is-near sum (car previous) 1d-14)) (return-from slow-sum (surely sum (- sum (car previous)))))
             (push sum sums)
             (let ((row (list sum)) (power 2d0))
               (dolist (former previous) (push (/ (- (* power (car row)) former) (- power 1)) row) (setq power (* power 2)))
               (setq row (nreverse row))
               (when (and previous (/= sum 0) (> level 7) (is-near (car (last row)) (car (last previous)) 1d-11))
                 (return-from slow-sum (surely (car (last row)) (- (car (last row)) (car (last previous))))))
               (setq previous row)
               (push (car (last row)) rows)))
    ; Those of n^(-3/2) come by other powers of 2, which are found as well.
    (multiple-value-bind (value is-sure) (drawn-to-limit (reverse sums)) (if is-sure (values value t) (drawn-to-limit (reverse rows))))))

(defun product-of (f k from to)
  (cond ((and (integerp from) (integerp to) (< (- to from) 5000)) (product-of-all (terms-of f k from to)))
        ((eq to '$inf)
         (let* ((n (letter-for (list f))) (value (one-limit (product-of f k from n) n '$inf nil))) (if (member value '($inf $minf)) (refuse "diverges") value)))
        (t (need "simplify_sum")
           (let* ((*is-generic* t)
                  (value (cond ((and (eq f k) (eql from 1)) (call-of 'mfactorial to))
                               (t (let (($simpproduct t)) (attempted '$simplify_product (list '(%product simp) f k from to)))))))
             (unless (and value (not (has-noun value '%product)) (is-sum-for-all value f k from to '*)) (refuse "unsure"))
             (with-first-places value 'product-of f k from to)))))

; Vector analysis.

(defun letters-of-space (variables) (if (is-list variables) (mapcar 'letter (cdr variables)) (list (letter variables))))
(define |Grad| (f variables) (derivatives-by f (letters-of-space variables)))
(define |Div| (f variables)
  (let ((letters (letters-of-space variables)))
    (unless (and (is-list f) (= (length (cdr f)) (length letters))) (refuse "shapes"))
    (sum-of-all (mapcar (lambda (part x) (derivative part x 1)) (cdr f) letters))))
(define |Curl| (f variables)
  (let ((letters (letters-of-space variables)))
    (unless (and (is-list f) (= (length (cdr f)) (length letters)) (<= 2 (length letters) 3)) (refuse "shapes"))
    (flet ((slope (i j) (derivative (nth i (cdr f)) (nth j letters) 1)))
      (if (= (length letters) 2) (difference (slope 1 0) (slope 0 1))
          (make-list-of (list (difference (slope 2 1) (slope 1 2)) (difference (slope 0 2) (slope 2 0)) (difference (slope 1 0) (slope 0 1))))))))
(define |Laplacian| (f variables)
  (simplest (sum-of-all (mapcar (lambda (x) (derivative f x 2)) (letters-of-space variables)))))

; Laplace transforms.

(define |LaplaceTransform| (f time s)
  (let* ((*is-generic* t) (f (by-steps f (letter time))) (value (attempted '$laplace f (letter time) (letter s))))
    (if (and value (not (has-noun value '%laplace '$laplace)) (or (has-noun f '$unit_step) (not (outgrows-exponentials f time)))) (simplest value) (refuse "unsure"))))
; e^(t^2) grows faster than any e^(-s t) falls, though maxima writes something for it.
(defun outgrows-exponentials (f time)
  (flet ((rate (exponent at) (with-value (time at) (/ (realpart (or (number-at exponent) 0)) at))))
    (some (lambda (power) (> (rate (caddr power) 1d8) (1+ (* 2 (abs (rate (caddr power) 1d4)))))) (powers-of-e ($expand ($exponentialize f))))))
; Maxima transforms no cases, but steps: what is t before 3 and 3 from there on is t + (3 - t) unit_step(t - 3).
(defun by-steps (f time)
  (let ((cases (in-cases f time)))
    (if (null cases) f
        (let* ((pieces (cdadr cases)) (branches (append (mapcar 'cadr pieces) (cddr cases))))
          (apply 'plus (car branches)
                 (loop for (nil nil (nil nil end)) in pieces for (before after) on branches
                       collect (times (difference after before) (call-of '$unit_step (difference time end)))))))))
; What e^(-2 s) stands beside begins at 2, and nothing begins before 0.
(defun parts-by-delay (f s)
  (let ((rate (exponential-rate f s)) (shift (letter-for (list f))))
    (if (null rate) (list (cons 0 f))
        (let* ((f (maxima-substitute shift (raised '$%e (times rate s)) f)) (part (attempted '$diff f shift)))
          (unless (and part (freeof shift part) (< (or (real-at rate) -1) 0)) (refuse "unsure"))
          (cons (cons (times -1 rate) part) (parts-by-delay (maxima-substitute 0 shift f) s))))))
(defun transformed-back (f s time)
  (let ((value (attempted '$ilt f s time))) (and value (not (has-noun value '%ilt '$ilt)) value)))
; Maxima needs a formula for each root of what stands below the line.
(defun sum-transformed-back (f s time)
  (when (and (is-polynomial-fraction f s) (not (involves f '$%i)))
    (let* ((sum (attempted '$partfrac f s))
           (parts (mapcar (lambda (part) (or (transformed-back part s time) (exponentials-of part s time))) (terms-in sum))))
      (and (notany 'null parts) (sum-of-all parts)))))
; Each simple root r of q makes p(r)/q'(r) e^(r t) of p/q. Two that are conjugate make a real sum. Other letters than s below the
; line need formulas for the roots, whose parts are known.
(defun exponentials-of (fraction s time)
  (let* ((given ($expand ($denom fraction))) (leading ($ratcoef given s ($hipow given s))) (below ($expand ($ratsimp (divided given leading))))
         (slope ($diff below s)) (has-letters (cdr (variables-in below))))
    (when (freeof s ($gcd below slope))
      (unless (or has-letters *has-decimals*) (note "decimals"))
      (let ((roots (if has-letters (readable-roots below s) (decimal-roots below s))))
        (suppose-positive roots)
        (when (and roots (notany 'has-open-parts (setq roots (mapcar 'simplest roots))))
          (flet ((short (e) (let ((whole ($expand e))) (if (holds-double whole) whole (simplest whole)))))
            (sum-of-all
              (loop for root in roots for rate = ($realpart root) for imaginary = ($imagpart root) for turn = (times imaginary time)
                    for r = (plus rate (times '$%i imaginary))
                    for size = (divided ($expand (maxima-substitute r s ($num fraction))) (times leading ($expand (maxima-substitute r s slope))))
                    when (eql imaginary 0) collect (times (short size) (raised '$%e (times rate time)))
                    when (and (not (eql imaginary 0)) (is-first-of-pair imaginary))
                      collect (times (raised '$%e (times rate time))
                                     (difference (times (short (times 2 ($realpart size))) (call-of '%cos turn))
                                                 (times (short (times 2 ($imagpart size))) (call-of '%sin turn))))))))))))
; s/(s + 1) doesn't fall to 0 far away: it begins with an impulse.
(defun original-of (f s time delay)
  (let* ((far-away (or (attempted '$limit f s '$inf) 0)) (impulse (if (real-at far-away) far-away 0)) (since (difference time delay))
         (smooth (plain ($ratsimp (difference f impulse))))
         (value (if (eql smooth 0) 0 (or (transformed-back smooth s time) (sum-transformed-back smooth s time)))))
    (unless (and value (or (eql value 0) (are-same smooth (attempted '$laplace value time s) :only-positive t :tolerance 1d-6)))
      (refuse "unsure"))
    (plus (times impulse (call-of '$delta since))
          (if (eql delay 0) value (times (maxima-substitute since time value) (call-of '$unit_step since))))))
(define |InverseLaplaceTransform| (f s time)
  (let ((*is-generic* t) (s (letter s)) (time (letter time)))
    (simplest (sum-of-all (mapcar (lambda (part) (original-of (cdr part) s time (car part))) (parts-by-delay f s))))))

; The smallest and the largest value: where the derivative is zero, at the ends of roots and where sizes turn, and far away.
; Angles have no digits left further out.

(define |Minimize| (f range &rest options) (with-options options (extreme-where f range 1)))
(define |Maximize| (f range &rest options) (with-options options (extreme-where f range -1)))
; Conditions stand beside the function or behind the letter, as for an equation: maximize({x (10 - 2x)^2, 0 < x < 5}, x). Ends are
; those of a plot: maximize(x (10 - 2x)^2, x, 0, 5).
(defun extreme-where (f range sign)
  (destructuring-bind (x &optional low high &rest others) (range-of range)
    (when (and low (null high)) (refuse "arguments" (if (plusp sign) '|Minimize| '|Maximize|)))
    (let* ((has-ends (and high (null others))) (ends (and has-ends (list (list '(mgeqp simp) x low) (list '(mleqp simp) x high))))
           (conditions (append ends (and (is-list f) (relations-of (make-list-of (cddr f)))))))
      (unless (every 'is-inequality conditions) (refuse "unsolved"))
      (let ((*assumptions* (append conditions *assumptions*))) (extreme-of (if (is-list f) (cadr f) f) (if has-ends x range) sign)))))
; All places where x + |x| is flat are as good as the one where they end.
(defun is-place (value) (= (length (constants-of value)) (length (period-constants value))))
(defun solved-places (e x)
  (remove-if-not (lambda (s) (and (sure-real-at (car s)) (is-place (car s))))
                 (as-assumed (list x) (solutions-or-none e x "nosolution" "nosolution-real") (list (list '(mequal simp) e 0)))))
(defun edges-in (f x) (remove-duplicates (remove-if (lambda (e) (freeof x e)) (append (turns-in f) (radicands-in f))) :test 'alike1))
(defun radicands-in (e) (unless (atom e) (append (and (is-radical e) (list (cadr e))) (mapcan 'radicands-in (cdr e)))))
; Of |x| + |x - 1| those between the edges, as far as they change.
(defun slopes-of (f x)
  (let ((cases (and (has-known-turns f x) (in-cases f x))))
    (if cases (remove-if (lambda (slope) (freeof x slope))
                         (mapcar (lambda (piece) (derivative piece x 1)) (cons (caddr cases) (mapcar 'cadr (cdadr cases)))))
        (list (derivative f x 1)))))
; The ends that x is given are edges, too.
(defun extreme-of (f variable sign)
  (let* ((x (letter (car (letters-of-space variable))))
         (conditions (loop for fact in *assumptions* when (and (is-inequality fact) (involves fact x)) collect (difference-of fact)))
         (ends (mapcan (lambda (e) (real-zeros e x *far-places*)) conditions))
         (f-and-slope (list f (slope-of f x))) ; at -2, x^x is real, and its slope is not
         (places (mapcan (lambda (e) (solved-places e x)) (append (slopes-of f x) (edges-in f x) conditions)))
         (found (loop for (place) in places
                      append (loop for at in (places-of-one-value place f x) for value = (attempt (maxima-substitute at x f))
                                   when (and value (real-at value)) collect (cons value at)))))
    (need-no-others (make-list-of (cons f conditions)) (list x))
    (let ((best (and found (reduce (lambda (a b) (if (< (* sign (real-at (car b))) (* sign (real-at (car a)))) b a)) found))))
      (flet ((is-beyond (at)
               (let ((value (and (or (< (abs at) 1d7) (not (has-angle f x))) (value-where f x at))))
                 (and value
                      (with-value (x at)
                        (and (< (* sign value) (- (* sign (real-at (car best))) (* 1d-9 (magnitude-of f)))) (every 'stays-real f-and-slope)
                             (every 'holds *assumptions*)))))))
        (unless (and best (notany #'is-beyond '(-1d6 1d6)) (notany #'is-beyond *far-places*) (notany #'is-beyond *close-places*)
                     (notany #'is-beyond (mapcan 'places-beside ends)) (notany #'is-beyond (turns-away (cdr best) f x)))
          (refuse (if (assoc "found" *notes* :test 'equal) "unsure" "noextreme"))))
      (unless (constants-of (cdr best)) (setq *notes* (remove "conditional" *notes* :test 'equal :key 'car)))
      (make-list-of (list (simplest (without-idle-periods (car best))) (make-list-of (list (solution-of x (cdr best)))))))))
; Of sin(x) + 1/x^2 each turn has another value.
(defun turns-away (place f x)
  (let ((at (real-at (without-idle-periods place))) (turn (whole-turn f x)))
    (and at turn (loop for count in '(-100 -10 -1 1 10 100) collect (+ at (* count turn))))))
; The slope of sqrt(2 + cos(x)) is zero at pi c, where every second value is the largest. Of e^-t sin(t) each is another one.
(defun places-of-one-value (place f x)
  (let ((constant (car (period-constants place))))
    (cond ((null constant) (list place))
          ((loop for count from 1 to (if (is-steady constant place) 12 0)
                 for places = (loop for i below count collect (period-sum (maxima-substitute i constant place) (times count (change-by constant place))))
                 when (every (lambda (at) (does-nothing constant (maxima-substitute at x f))) places) return places))
          (t (loop for k from 0 to 24 for i = (if (evenp k) (/ k -2) (/ (+ k 1) 2)) ; 0, 1, -1, 2
                   append (remove-if-not (lambda (at) (with-value (x (real-at at)) (every 'holds *assumptions*))) (value-at-turn i constant place)))))))
